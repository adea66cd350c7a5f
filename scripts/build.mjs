/*
 * Builds the parts named on the command line, after ensurePackages.
 */
import { build } from './lib/build.mjs'
import { ensurePackages } from './lib/setup.mjs'

ensurePackages()
await build(/** @type {import('./lib/build.mjs').Part[]} */ (process.argv.slice(2)))
