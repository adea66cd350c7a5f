import { spawn } from 'node:child_process'

export interface ProgramResult {
  code: number | null
  output: string
}

/**
 * Runs a program to its end and keeps what it printed; fails when it cannot be started. With `endsWithUs` it does not
 * outlive this process.
 */
export function runProgram(
  file: string,
  args: string[],
  { endsWithUs = false } = {},
): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(file, args, { stdio: ['ignore', 'pipe', 'ignore'] })
    let output = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => (output += text))
    child.once('error', reject)
    child.once('close', (code) => resolve({ code, output }))
    if (!endsWithUs) return
    const end = () => void child.kill()
    process.once('exit', end)
    child.once('close', () => process.off('exit', end))
  })
}
