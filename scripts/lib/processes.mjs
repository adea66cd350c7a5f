import { readdirSync, readFileSync } from 'node:fs'

/** The unit of processor times in /proc; the same on all computers that Node runs on. */
const TICK_MS = 10

/**
 * Returns the ids of a process and all its descendants, without the sidecar.
 * @param {number} root
 */
function familyOf(root) {
  const parents = new Map()
  for (const name of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const [, parent] = statOf(name)
    if (parent) parents.set(Number(name), Number(parent))
  }
  /** @param {number} pid @returns {boolean} */
  const belongs = (pid) => pid === root || (parents.has(pid) && belongs(parents.get(pid)))
  return [...parents.keys()].filter(
    (pid) => belongs(pid) && !read(`/proc/${pid}/cmdline`).includes('sidecar'),
  )
}

/**
 * Returns the memory of a process and its children in MB. Shared pages count in proportion.
 * @param {number} root
 */
export function memoryOf(root) {
  const kb = familyOf(root).map((pid) => read(`/proc/${pid}/smaps_rollup`).match(/^Pss:\s+(\d+)/m)?.[1])
  return sum(kb) / 1024
}

/**
 * Returns the processor time in ms that a process and its children have used so far.
 * @param {number} root
 */
export function processorTimeOf(root) {
  return sum(familyOf(root).flatMap((pid) => statOf(pid).slice(11, 13))) * TICK_MS
}

/** Returns the fields of a process's `stat` that follow its name. @param {number | string} pid */
function statOf(pid) {
  const stat = read(`/proc/${pid}/stat`)
  return stat.slice(stat.lastIndexOf(')') + 2).split(' ')
}

/** Returns an empty text if the process has ended. @param {string} file */
function read(file) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

/** @param {unknown[]} values */
const sum = (values) => values.reduce((/** @type {number} */ total, value) => total + Number(value ?? 0), 0)
