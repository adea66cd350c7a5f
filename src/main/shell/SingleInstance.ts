import { randomBytes, randomInt } from 'node:crypto'
import { linkSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const ACQUIRE_TIMEOUT = 10_000
const ANSWER_TIMEOUT = 3000
const LONGEST_MESSAGE = 65_536

/** The lock's sockets, numbered; the one with the highest number counts. */
const LOCK = /^instance\.(\d+)$/

/**
 * Lets one instance run on a data folder: it listens on a socket there, and a later start sends its command line to
 * that socket. Only the user may have access to the folder, or others could hold the lock.
 *
 * The socket of a dead instance stays behind. Deleting it would be a race: two starts could delete each other's. So a
 * start takes the next number instead, which only one can get, and deletes lower numbers afterwards. The highest one
 * is never deleted.
 */
export class SingleInstance {
  private server: Server | null = null

  constructor(
    private readonly folder: string,
    private readonly onSecondStart: (argv: string[]) => void,
  ) {}

  /** Returns false when another instance is running; that one has then received `argv`. */
  async request(argv: string[]): Promise<boolean> {
    for (const end = Date.now() + ACQUIRE_TIMEOUT; Date.now() < end; await sleep(randomInt(20, 50))) {
      const latest = this.latestLock()
      if (latest > 0 && (await handOver(this.lockPath(latest), argv))) return false
      if (await this.take(latest + 1)) return true
    }
    throw new Error(`Another start of the application holds ${this.folder}`)
  }

  release(): void {
    this.server?.close()
    this.server = null
  }

  /** Takes the lock with this number, unless another start was faster. */
  private async take(number: number): Promise<boolean> {
    // The socket listens before it gets its number: a start that finds the number always gets an answer.
    const draft = join(this.folder, `instance-${randomBytes(3).toString('hex')}`)
    const server = await listen(draft, (connection) => this.receive(connection))
    try {
      linkSync(draft, this.lockPath(number))
    } catch (error) {
      server.close()
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
      throw error
    } finally {
      rmSync(draft, { force: true })
    }
    // A start that was slow enough may have got a number that others had passed and deleted meanwhile.
    if (this.latestLock() !== number) {
      server.close()
      return false
    }
    this.server = server.unref()
    for (const old of this.lockNumbers()) if (old < number) rmSync(this.lockPath(old), { force: true })
    return true
  }

  private lockPath(number: number): string {
    return join(this.folder, `instance.${number}`)
  }

  private lockNumbers(): number[] {
    return readdirSync(this.folder).flatMap((name) => LOCK.exec(name)?.slice(1).map(Number) ?? [])
  }

  private latestLock(): number {
    return Math.max(0, ...this.lockNumbers())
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

/** Sends the arguments to the instance that listens on this socket. Returns false when none of this user's does. */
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
      resolve(!['ECONNREFUSED', 'ENOENT', 'EACCES'].includes(code ?? '')),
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
