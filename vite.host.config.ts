import { defineConfig } from 'vite'

/** What runs on Node: the host, and the local service and sidecar for development. */
const ENTRIES: Record<string, Record<string, string>> = {
  main: { main: 'src/main/index.ts' },
  local: { service: 'local/service/index.ts', sidecar: 'local/sidecar/index.ts' },
}

export default defineConfig(({ mode }) => ({
  build: {
    ssr: true,
    outDir: `dist/${mode}`,
    target: 'node20',
    minify: false,
    rolldownOptions: { input: ENTRIES[mode], output: { entryFileNames: '[name].js' } },
  },
}))
