// Builds everything that runs: the pages, the bridge's two scripts and the
// program itself.   node tools/build.mjs [--watch]
import { cpSync, existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'

/**
 * The folder above tools/, found from this file's own place, so the build doesn't depend on where
 * it is started.
 */
export const root = join(dirname(fileURLToPath(import.meta.url)), '..')

/**
 * Each script gets a build of its own. Both write into dist/bridge at the same time, so neither
 * may empty the folder: it could delete what the other has just written.
 */
function script(name) {
  return {
    configFile: false,
    root,
    logLevel: 'warn',
    build: {
      outDir: join(root, 'dist/bridge'),
      emptyOutDir: false,
      lib: {
        entry: join(root, `bridge/${name}.ts`),
        formats: ['iife'],
        name: `zelkora_${name}`,
        // A fixed name, in place of the one that Vite would derive from the package and the
        // format.
        fileName: () => `${name}.js`,
      },
    },
  }
}

/**
 * The keys of `input` become the names of the files in dist/host. Others rely on them:
 * tools/start.mjs loads start.js, tools/browser.mjs find-browser.js and tools/dev.mjs main.js.
 */
const program = {
  configFile: false,
  root,
  logLevel: 'warn',
  // One file starts quicker than hundreds. What stays outside is compiled for the machine,
  // or loaded when it is first needed.
  ssr: {
    noExternal: true,
    external: [
      '@e965/xlsx',
      'better-sqlite3-multiple-ciphers',
      'dictionary-en',
      'dictionary-ru',
      'hunspell-asm',
      'jsdom',
      'mammoth',
      'pdfjs-dist',
      'postal-mime',
    ],
  },
  build: {
    ssr: true,
    outDir: join(root, 'dist/host'),
    emptyOutDir: false,
    target: 'node20',
    minify: false,
    sourcemap: true,
    rollupOptions: {
      // The tests look for the browser as the program does.
      input: {
        main: join(root, 'host/main.ts'),
        program: join(root, 'host/program.ts'),
        start: join(root, 'host/start.ts'),
        'find-browser': join(root, 'host/window/find-browser.ts'),
        'document-worker': join(root, 'backend/texts/document-worker.ts'),
        'import-worker': join(root, 'backend/import/import-worker.ts'),
        'archive-worker': join(root, 'backend/backup/archive-worker.ts'),
        'log-worker': join(root, 'backend/store/log-worker.ts'),
        'search-worker': join(root, 'backend/search/search-worker.ts'),
        'spelling-worker': join(root, 'backend/spellcheck/spelling-worker.ts'),
        'office-reader': join(root, 'backend/files/office-reader.ts'),
        'scan-worker': join(root, 'backend/extract/scan-worker.ts'),
        'workbook-worker': join(root, 'backend/export/workbook-worker.ts'),
      },
      output: { entryFileNames: '[name].js', format: 'es' },
    },
  },
}

/**
 * Resolves when every part has been built. With `watch` that is the end of each first round; the
 * watchers then go on, and `onBuilt` is called after every round.
 */
export async function buildAll({ development = false, watch = false, onBuilt = () => {} } = {}) {
  const pages = {
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    mode: development ? 'development' : 'production',
  }
  // These names are what `onBuilt` receives; tools/dev.mjs restarts the program for "host" and
  // only reloads the pages for the others.
  const parts = { pages, bridge: script('main'), isolated: script('isolated'), host: program }
  await Promise.all(
    Object.entries(parts).map(async ([name, config]) => {
      // The part's own build settings are spread again, or `watch` would replace its folder and
      // entries. With it, `build` gives a watcher instead of the finished output.
      const result = await build(
        watch ? { ...config, build: { ...config.build, watch: {} } } : config,
      )
      if (watch) {
        // Later rounds call `resolve` again, which does nothing, while `onBuilt` still hears of
        // each.
        await new Promise(resolve => {
          result.on('event', event => {
            if (event.code === 'END') {
              resolve()
              onBuilt(name)
            }
            if (event.code === 'ERROR') console.error(event.error)
            // Each round hands over a bundle that has to be closed to let go of what it holds.
            if ('result' in event) event.result?.close()
          })
        })
      }
    }),
  )
  // Copied as it is once the first builds are done; watching doesn't repeat this.
  const extension = join(root, 'host/window/extension')
  if (existsSync(extension))
    cpSync(extension, join(root, 'dist/host/extension'), { recursive: true })
}

// Builds at once only when run as a command; tools/dev.mjs imports this module and calls
// `buildAll` itself.
if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAll()
