import { defineConfig } from 'vite'

interface Target {
  outDir: string
  input: Record<string, string>
  /** Node loads this format sooner, and the window's start waits for the host and for the sidecar. */
  format?: 'cjs'
}

/** The programs that run on Node, by mode: the host, its local service and sidecar, and a fake host for tests. */
const TARGETS: Record<string, Target> = {
  main: { outDir: 'dist/main', input: { main: 'src/main/index.ts' }, format: 'cjs' },
  service: { outDir: 'dist/service', input: { service: 'local/service/index.ts' } },
  sidecar: { outDir: 'dist/sidecar', input: { sidecar: 'local/sidecar/index.ts' }, format: 'cjs' },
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
      rolldownOptions: {
        input: target.input,
        output: { format: target.format, entryFileNames: target.format ? '[name].cjs' : '[name].js' },
      },
    },
  }
})
