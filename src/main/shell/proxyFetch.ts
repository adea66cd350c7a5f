import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net'

// Node tries a host's addresses one after the other, and gives each but the last 250 ms. A distant service needs longer,
// and the last address is often an IPv6 one, which many networks can't reach.
setDefaultAutoSelectFamilyAttemptTimeout(2000)

/**
 * `fetch` for requests to the service and for updates. Like the window's browser, it goes through the proxy that
 * HTTPS_PROXY names, except to the hosts in NO_PROXY.
 *
 * Requests to a program on this computer use the plain `fetch`: they carry tokens that no proxy may see.
 */
export const proxyFetch = createProxyFetch(process.env)

export function createProxyFetch(env: NodeJS.ProcessEnv): typeof fetch {
  const httpsProxy = withScheme(env.https_proxy || env.HTTPS_PROXY)
  if (!httpsProxy) return (input, init) => fetch(input, init)

  const load = async () => {
    const { EnvHttpProxyAgent, fetch: send } = await import('undici')
    const httpProxy = withScheme(env.http_proxy || env.HTTP_PROXY)
    const dispatcher = new EnvHttpProxyAgent({ httpsProxy, httpProxy, noProxy: directHosts(env) })
    const sendByProxy = (input: string | URL, init?: object) => send(input, { ...init, dispatcher })
    return sendByProxy as unknown as typeof fetch
  }
  // Loading the library takes time, so it waits for the first request.
  let loading: ReturnType<typeof load> | undefined
  return async (input, init) => (await (loading ??= load()))(input, init)
}

/** The browser also takes an address without a scheme. Empty when there is no proxy, or one of a kind only it knows. */
function withScheme(proxy = ''): string {
  if (proxy === '' || /^https?:\/\//i.test(proxy)) return proxy
  return proxy.includes('://') ? '' : `http://${proxy}`
}

/** As in the browser, a host in NO_PROXY stands for its subdomains too. */
function directHosts(env: NodeJS.ProcessEnv): string {
  const hosts = (env.no_proxy || env.NO_PROXY || '').split(/[,\s]+/).filter(Boolean)
  return [
    '127.0.0.1',
    'localhost',
    ...hosts.flatMap((host) => [host, `.${host.replace(/^\*?\.?/, '')}`]),
  ].join()
}
