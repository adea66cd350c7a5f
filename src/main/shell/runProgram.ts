import { spawn, spawnSync } from 'node:child_process'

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
    const child = spawn(file, args, { stdio: ['ignore', 'pipe', 'ignore'], env: unicodeEnvironment() })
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

let environment: NodeJS.ProcessEnv | undefined

/**
 * Returns the environment for other programs, with a Unicode locale. Without one, dialogs refuse Russian texts, and the
 * browser can't open files with Russian names, such as a resume.
 */
export function unicodeEnvironment(): NodeJS.ProcessEnv {
  return (environment ??= hasUnicode() ? process.env : { ...process.env, LC_ALL: 'C.UTF-8' })
}

function hasUnicode(): boolean {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  if (!/utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')) return false
  // If any chosen locale is not installed, programs use none at all. `locale` complains about that.
  return !spawnSync('locale', { encoding: 'utf8' }).stderr
}
