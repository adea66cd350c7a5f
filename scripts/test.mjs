/*
 * Runs the static checks and the build side by side, then Vitest, and turns all results into one
 * exit code. A failed check doesn't stop the others or the tests, so one run shows as many
 * problems as possible.
 */
import { spawn, spawnSync } from 'node:child_process'
import { build } from './lib/build.mjs'
import { ROOT } from './lib/paths.mjs'
import { ensureDesktopTools, ensurePackages, ensureTestBrowser } from './lib/setup.mjs'

ensurePackages()
ensureTestBrowser()
ensureDesktopTools()

const bin = `${ROOT}/node_modules/.bin`
/**
 * Each item gives true or false. A failed build is turned into false too, because a rejection
 * would end the script before the tests.
 */
const checks = await Promise.all([
  check('types of the window', `${bin}/vue-tsc`, ['-p', 'tsconfig.web.json']),
  check('types of the host', `${bin}/tsc`, ['-p', 'tsconfig.node.json']),
  check('types of the scripts', `${bin}/tsc`, ['-p', 'tsconfig.scripts.json']),
  check('lint', `${bin}/eslint`, ['.', '--max-warnings', '0']),
  check('format', `${bin}/prettier`, ['--check', '--log-level', 'warn', '.']),
  check('English texts', process.execPath, ['scripts/locales.mjs', '--check']),
  build().then(
    () => true,
    () => false,
  ),
])
const failed = checks.filter((passed) => !passed).length

// The line of totals that Vitest prints at the end also counts the checks above.
const tests = spawnSync(`${bin}/vitest`, ['run', ...process.argv.slice(2)], {
  cwd: ROOT,
  stdio: 'inherit',
  env: {
    ...process.env,
    NODE_ENV: 'test',
    ZELVORA_CHECKS: JSON.stringify({ passed: checks.length - failed, failed }),
  },
})
// A failed check gives 1 even if the tests pass. `status` is null when a signal ended Vitest,
// which also counts as a failure.
process.exit(failed > 0 ? 1 : (tests.status ?? 1))

/**
 * @param {string} name
 * @param {string} command
 * @param {string[]} args
 * @returns {Promise<boolean>}
 */
function check(name, command, args) {
  return new Promise((resolve) => {
    // Output is collected instead of inherited, so that checks running at the same time don't mix
    // their lines; it is printed only on failure.
    const child = spawn(command, args, { cwd: ROOT, stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    const add = (/** @type {Buffer} */ chunk) => (output += chunk.toString())
    child.stdout.on('data', add)
    child.stderr.on('data', add)
    child.on('exit', (code) => {
      console.log(`${code === 0 ? '✓' : '✗'} ${name}`)
      if (code !== 0) console.log(output)
      resolve(code === 0)
    })
  })
}
