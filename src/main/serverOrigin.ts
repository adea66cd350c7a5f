/** The service's public address: where an installed copy signs in. */
export const PUBLIC_ORIGIN = 'https://zelvora.example'

/** Another service to use instead, such as the local one during development. */
export function serverOriginOverride(env: NodeJS.ProcessEnv): string | undefined {
  return env.ZELVORA_API_ORIGIN || undefined
}
