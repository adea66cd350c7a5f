import { createServer, type Server } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { beforeEach, expect, it } from 'vitest'
import { createProxyFetch } from './proxyFetch'

let direct: Server
let proxy: Server
/** The hosts that the proxy was asked to connect to. */
let asked: string[]

const start = (server: Server) =>
  new Promise<void>((resolve) => void server.listen(0, '127.0.0.1', resolve).unref())
const portOf = (server: Server) => (server.address() as AddressInfo).port

beforeEach(async () => {
  asked = []
  direct = createServer((_request, response) => response.end('hello'))
  // Whatever host it is asked for, it connects to the one server that this test has.
  proxy = createServer().on('connect', (request, client) => {
    asked.push(request.url ?? '')
    const server = connect(portOf(direct), '127.0.0.1', () => {
      client.write('HTTP/1.1 200 OK\r\n\r\n')
      client.pipe(server).pipe(client)
    })
    server.on('error', () => client.destroy())
    client.on('error', () => server.destroy())
  })
  await Promise.all([start(direct), start(proxy)])
  return () => {
    direct.close()
    proxy.close()
  }
})

it('reaches the service through the proxy, and this computer without it', async () => {
  const address = `127.0.0.1:${portOf(proxy)}`
  const http = createProxyFetch({ HTTPS_PROXY: address, HTTP_PROXY: address, NO_PROXY: 'near.invalid' })
  expect(await (await http('http://service.invalid/api')).text()).toBe('hello')
  // The server here speaks no TLS, so this one gets no further than the proxy.
  await expect(http(new URL('https://service.invalid/api'))).rejects.toThrow()
  expect(asked).toEqual(['service.invalid:80', 'service.invalid:443'])

  expect(await (await http(`http://127.0.0.1:${portOf(direct)}/`)).text()).toBe('hello')
  for (const host of ['near.invalid', 'api.near.invalid'])
    await expect(http(`https://${host}/`)).rejects.toThrow()
  expect(asked).toHaveLength(2)
})
