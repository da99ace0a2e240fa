// npm run bench: what the program costs, each figure as a ratio to the bare component
// that does the same work in the same run.   npm run bench -- [row…]
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensureBrowser } from './browser.mjs'
import { checkNode, ensureBuilt, ensureInstalled, root } from './setup.mjs'

checkNode()
await ensureInstalled()
await ensureBuilt()
process.env.ZELKORA_BROWSER = await ensureBrowser()
const { build } = await import('vite')
await build({
  configFile: false,
  root,
  logLevel: 'warn',
  build: {
    ssr: true,
    outDir: join(root, 'dist/bench'),
    target: 'node20',
    rollupOptions: { input: join(root, 'tests/bench/main.ts') },
  },
})
await build({
  configFile: false,
  root,
  logLevel: 'warn',
  build: {
    lib: {
      entry: join(root, 'tests/bench/bare-page.ts'),
      formats: ['iife'],
      name: 'barePage',
      fileName: () => 'bare-page.js',
    },
    outDir: join(root, 'dist/bench'),
    emptyOutDir: false,
  },
})
await import(pathToFileURL(join(root, 'dist/bench/main.js')).href)
