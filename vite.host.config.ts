import { defineConfig } from 'vite'

/** What runs on Node, by mode: the host, the neighbours that development stands on, and a fake host for tests. */
const TARGETS: Record<string, { outDir: string; input: Record<string, string> }> = {
  main: { outDir: 'dist/main', input: { main: 'src/main/index.ts' } },
  neighbours: {
    outDir: 'dist/local',
    input: { service: 'local/service/index.ts', sidecar: 'local/sidecar/index.ts' },
  },
  fakeHost: { outDir: 'dist/fakeHost', input: { host: 'test/e2e/shell/fakeHost.ts' } },
}

export default defineConfig(({ mode }) => {
  const target = TARGETS[mode]
  if (!target) throw new Error(`Unknown mode ${mode}: use ${Object.keys(TARGETS).join(' or ')}`)
  return {
    publicDir: false,
    build: {
      ssr: true,
      outDir: target.outDir,
      target: 'node20',
      minify: false,
      rolldownOptions: { input: target.input, output: { entryFileNames: '[name].js' } },
    },
  }
})
