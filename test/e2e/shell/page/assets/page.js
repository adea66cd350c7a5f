/*
 * Publishes the names that `lazy.js` found, for tests to read.
 */
import { early } from './lazy.js'

globalThis.early = early
