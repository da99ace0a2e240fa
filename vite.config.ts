import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, normalizePath, type Plugin } from 'vite'
import { unusedSchemas } from './tools/unused-schemas.ts'
import { whiteboard } from './tools/whiteboard.ts'

const renderer = join(import.meta.dirname, 'renderer')

// The browser paints before a module script has run: a saved dark theme would flash
// in light. The build drops the attribute that makes it wait. The window for quick notes
// doesn't: until it has painted, what is typed is lost.
const paintAfterTheme: Plugin = {
  name: 'paint-after-theme',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { path }) =>
      path.startsWith('/capture/')
        ? html
        : html.replace('<script type="module"', '<script type="module" blocking="render"'),
  },
}

// What a start loads, in two files instead of some forty: what both windows need, and the rest.
const inCapture = new Set<string>()
const entries = /\.html|\/main\.tsx$|\/renderer\/(paper|kit)\//
const startFiles = [
  {
    name(id: string, modules: { getModuleInfo(id: string): { importedIds: string[] } | null }) {
      const add = (each: string) => {
        if (inCapture.has(each)) return
        inCapture.add(each)
        modules.getModuleInfo(each)?.importedIds.forEach(add)
      }
      add(normalizePath(join(renderer, 'capture/main.tsx')))
      return inCapture.has(id) && !entries.test(id) ? 'both-windows' : null
    },
    debugName: 'both-windows',
    tags: ['$initial' as const],
  },
  {
    name: 'main-window',
    test: (id: string) => !entries.test(id),
    tags: ['$initial' as const],
  },
]

// The pages. The kit page shows every control in every state and exists in
// development only.
export default defineConfig(({ mode }) => ({
  root: renderer,
  base: '/',
  plugins: [react(), tailwindcss(), paintAfterTheme, whiteboard, unusedSchemas],
  build: {
    outDir: join(import.meta.dirname, 'dist/pages'),
    emptyOutDir: true,
    target: 'chrome120',
    // An inlined font or picture would have to be let through by the content policy.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // They come from this machine.
    chunkSizeWarningLimit: 8000,
    minify: mode !== 'development',
    sourcemap: mode === 'development',
    rollupOptions: {
      // Hints of a library to its own compiler.
      onwarn(warning, warn) {
        if (warning.code !== 'MODULE_LEVEL_DIRECTIVE') warn(warning)
      },
      input: {
        main: join(renderer, 'index.html'),
        capture: join(renderer, 'capture/index.html'),
        paper: join(renderer, 'paper/index.html'),
        ...(mode === 'development' && { kit: join(renderer, 'kit/index.html') }),
      },
      output: {
        // The browser compiles all functions of these files at once, and keeps that between starts.
        // Else it would compile most of them anew each time.
        postBanner: ({ name }) =>
          ['first-libraries', 'both-windows'].includes(name) ? '//# allFunctionsCalledOnLoad' : '',
        codeSplitting: {
          groups: [
            {
              name: 'first-libraries',
              test: /first-libraries|shared\/no-eval|node_modules\/(prosemirror-model|orderedmap|react|react-dom|scheduler)\//,
            },
            { name: 'schemas', test: /node_modules\/zod\// },
            ...startFiles,
          ],
        },
      },
    },
  },
}))
