import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))

/** Where the local service listens; a build for another service sets ZELVORA_API_ORIGIN. */
const LOCAL_ORIGIN = 'http://127.0.0.1:4780'
process.env.VITE_API_ORIGIN = process.env.ZELVORA_API_ORIGIN ?? LOCAL_ORIGIN

/** Lets the browser draw nothing until the start script has applied the theme. A dark theme would flash white. */
const showThemedPage: Plugin = {
  name: 'show-themed-page',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => html.replace('<script type="module"', '$& blocking="render"'),
  },
}

export default defineConfig({
  base: './',
  plugins: [vue({ features: { optionsAPI: false } }), showThemedPage],
  resolve: { alias: { '@shared': path('./shared/src'), '@': path('./src/renderer') } },
  build: {
    outDir: 'dist/renderer',
    target: 'chrome140',
    modulePreload: { polyfill: false },
    rolldownOptions: {
      // On a busy computer it would print advice on profiling the build.
      checks: { pluginTimings: false },
      output: {
        codeSplitting: {
          // The host hands over each file by itself, so there should be few. What every start needs still comes in
          // three parts, because the browser parses one while the next is on its way.
          groups: [
            { name: 'vue', test: /node_modules|rolldown.runtime/, tags: ['$initial'], priority: 1 },
            { name: 'shared', test: /shared.src/, tags: ['$initial'], priority: 1 },
            { name: 'start', tags: ['$initial'] },
          ],
        },
      },
    },
  },
  test: {
    reporters: ['default', './test/totals-reporter.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'host',
          environment: 'node',
          // Some of them talk to real processes, which take their time on a busy machine.
          testTimeout: 15_000,
          include: ['src/{main,bridge}/**/*.test.ts', 'local/**/*.test.ts', 'scripts/**/*.test.mjs'],
        },
      },
      {
        extends: true,
        test: {
          name: 'ui',
          environment: 'happy-dom',
          // Later versions of Node have a storage of their own, which would take the place of the window's.
          execArgv: 'localStorage' in globalThis ? ['--no-webstorage'] : [],
          // The first test that opens a page also compiles it.
          testTimeout: 15_000,
          include: ['{src/renderer,shared/src}/**/*.test.ts'],
          isolate: false,
          // What a test has replaced or counted ends with it.
          clearMocks: true,
          restoreMocks: true,
          setupFiles: ['./test/ui/setup.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          environment: 'node',
          // After the others, and few at a time: each of these starts a browser and the neighbours.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          include: ['test/e2e/**/*.test.ts'],
          globalSetup: './test/e2e/globalSetup.ts',
          // Loading what drives the browser takes its time, once for each worker.
          isolate: false,
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
