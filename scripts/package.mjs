import { relative } from 'node:path'

// A release needs a build of its own, whose window uses the public service instead of the local one. The modules
// below read this variable when they are loaded, so they are imported afterwards.
process.env.ZELVORA_DIST ??= 'dist/release'
const { ensurePackages } = await import('./lib/setup.mjs')
ensurePackages()
const { runnerImport } = await import('vite')
const { ROOT } = await import('./lib/paths.mjs')
const { build } = await import('./lib/build.mjs')
const { makePackage } = await import('./lib/package.mjs')

/** @type {{ module: typeof import('../src/main/serverOrigin.ts') }} */
const { module: server } = await runnerImport(`${ROOT}/src/main/serverOrigin.ts`)
/** @type {{ module: typeof import('../src/version.ts') }} */
const { module: release } = await runnerImport(`${ROOT}/src/version.ts`)
process.env.ZELVORA_API_ORIGIN ??= server.PUBLIC_ORIGIN

await build()
const { archive, feed } = makePackage({
  version: release.CLIENT_VERSION,
  feedUrl: process.env.ZELVORA_UPDATE_FEED ?? `${server.PUBLIC_ORIGIN}/desktop/updates.json`,
  outDir: `${ROOT}/dist/package`,
})
console.log(`Made ${relative(ROOT, archive)} and ${relative(ROOT, feed)}.`)
