/** The service's public address, which installed copies use. */
export const PUBLIC_ORIGIN = 'https://zelvora.example'

/** The service that ZELVORA_API_ORIGIN selects instead, such as the local one during development. */
export function serverOriginOverride(env: NodeJS.ProcessEnv): string | undefined {
  return env.ZELVORA_API_ORIGIN || undefined
}
