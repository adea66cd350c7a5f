import { spawn } from 'node:child_process'

interface ProgramResult {
  code: number | null
  output: string
}

/**
 * Runs a program and resolves to its exit code and output. Rejects if it can't be started. With `endsWithUs`, it is
 * killed when this process exits.
 */
export function runProgram(
  file: string,
  args: string[],
  { endsWithUs = false } = {},
): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(file, args, { stdio: ['ignore', 'pipe', 'ignore'], env: withUnicode(process.env) })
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

/**
 * Returns the environment with a Unicode locale. Without one, dialogs refuse Russian texts, and the browser can't open
 * files with Russian names, such as a resume.
 */
export function withUnicode(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const locale = env.LC_ALL || env.LC_CTYPE || env.LANG || ''
  return /utf-?8/i.test(locale) ? env : { ...env, LC_ALL: 'C.UTF-8' }
}
