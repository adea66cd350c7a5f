import { randomUUID } from 'node:crypto'
import { onTestFinished } from 'vitest'
import { launchApp } from '../../../scripts/lib/app.mjs'

export type App = Awaited<ReturnType<typeof launchApp>>

/** Starts the whole application, and closes it after the current test. */
export async function openApp(options?: Parameters<typeof launchApp>[0]): Promise<App> {
  const app = await launchApp(options)
  onTestFinished(app.close)
  return app
}

/** The bodies of the requests that the sidecar has received. */
export async function sentToSidecar(app: App, method: string, path: string) {
  const { requests } = (await app.sidecar(`/__control/requests?path=${path}`)) as {
    requests: { method: string; body: Record<string, unknown> }[]
  }
  return requests.filter((request) => request.method === method).map(({ body }) => body)
}

/** Calls the service as the window does. With a body it is a POST. */
export async function callService(
  { service }: App,
  path: string,
  body?: object,
): Promise<Record<string, unknown>> {
  const { token } = (await service.control('/token', {})) as { token: string }
  const answer = await fetch(`${service.origin}/api${path}`, {
    method: body ? 'POST' : 'GET',
    headers: {
      'Content-Type': 'application/json',
      'X-Client-Platform': 'desktop',
      'Idempotency-Key': randomUUID(),
      Authorization: `Bearer ${token}`,
    },
    body: JSON.stringify(body),
  })
  return (await answer.json()) as Record<string, unknown>
}
