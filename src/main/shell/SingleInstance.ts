import { createHash, randomInt } from 'node:crypto'
import { chmodSync, realpathSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const ACQUIRE_TIMEOUT = 10_000
const ANSWER_TIMEOUT = 3000
const LONGEST_MESSAGE = 65_536

/**
 * Lets one instance run on a data folder: it listens on a socket there, and a later start sends it its command line.
 * The folder must be the user's alone.
 */
export class SingleInstance {
  private server: Server | null = null

  constructor(
    private readonly folder: string,
    private readonly onSecondStart: (argv: string[]) => void,
  ) {}

  /** False when another instance runs; it has been handed `argv`. */
  async request(argv: string[]): Promise<boolean> {
    const socket = join(this.folder, 'instance.sock')
    for (const end = Date.now() + ACQUIRE_TIMEOUT; Date.now() < end; await sleep(randomInt(20, 50))) {
      if (await handOver(socket, argv)) return false
      // The socket of a dead instance has to go, but two starts at once must not remove each other's. This name
      // exists in the kernel only and is free again when its owner ends, however it does.
      const turn = await listen(`\0${this.turnName()}`).catch(() => null)
      if (!turn) continue
      try {
        if (await handOver(socket, argv)) return false
        rmSync(socket, { force: true })
        this.server = await listen(socket, (connection) => this.receive(connection))
        this.server.unref()
        chmodSync(socket, 0o600)
        return true
      } finally {
        turn.close()
      }
    }
    throw new Error(`Another start of the application holds ${this.folder}`)
  }

  release(): void {
    this.server?.close()
    this.server = null
  }

  private turnName(): string {
    const owner = `${process.getuid?.() ?? 0}:${realpathSync(this.folder)}`
    return `zelvora-${createHash('sha256').update(owner).digest('hex').slice(0, 32)}`
  }

  private receive(connection: Socket): void {
    let text = ''
    connection.setEncoding('utf8')
    connection.on('error', () => {})
    connection.on('data', (chunk: string) => {
      text += chunk
      if (text.length > LONGEST_MESSAGE) connection.destroy()
    })
    connection.on('end', () => {
      const argv = parseArguments(text)
      if (argv) this.onSecondStart(argv)
      connection.end('ok')
    })
  }
}

function parseArguments(text: string): string[] | null {
  try {
    const value: unknown = JSON.parse(text)
    return Array.isArray(value) && value.every((part) => typeof part === 'string') ? value : null
  } catch {
    return null
  }
}

/** Whether an instance lives there; it takes the arguments, or is too busy to say so. */
function handOver(socket: string, argv: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const connection = connect(socket)
    connection.setTimeout(ANSWER_TIMEOUT, () => {
      connection.destroy()
      resolve(true)
    })
    connection.on('connect', () => connection.end(JSON.stringify(argv)))
    connection.resume()
    connection.on('end', () => resolve(true))
    connection.on('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(code !== 'ECONNREFUSED' && code !== 'ENOENT'),
    )
  })
}

function listen(path: string, onConnection?: (connection: Socket) => void): Promise<Server> {
  return new Promise((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, onConnection)
    server.once('error', reject)
    server.listen(path, () => resolve(server))
  })
}
