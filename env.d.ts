/// <reference types="vite/client" />

interface ImportMetaEnv {
  /** The service's origin that this build of the window talks to, for example https://zelvora.example */
  readonly VITE_API_ORIGIN: string
}
