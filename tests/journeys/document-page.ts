import { createServer } from 'node:http'
import { type AddressInfo, createServer as createTcpServer } from 'node:net'
import { join } from 'node:path'
import { type Browser, test as base, chromium, type Page } from '@playwright/test'
import tailwindcss from '@tailwindcss/vite'
import { build } from 'vite'
import { commonHeaders } from '../../host/server/headers'

// A page that holds nothing but the read-only forms of documents, served with the
// program's own policy (or with none, to see what one part lets through by itself).
export interface DocumentPage {
  open(options?: { policy: boolean }): Promise<Page>
  // An address that belongs to others, and how often anyone has turned to it.
  foreign: string
  foreignCalls(): number
}

export const test = base.extend<object, { documentPage: DocumentPage }>({
  documentPage: [
    // Playwright reads the wanted fixtures from this very form.
    // biome-ignore lint/correctness/noEmptyPattern: see above
    async ({}, use) => {
      const files = await buildFiles()
      const pages = createServer((request, response) => {
        const { pathname, search } = new URL(request.url ?? '/', 'http://x')
        const file = files.get(pathname)
        const policy = search === '?free' ? {} : commonHeaders(request.headers.host)
        response.writeHead(file ? 200 : 404, { ...policy, 'Content-Type': typeOf(pathname) })
        response.end(file)
      })
      // Connections count, not requests: some markup only opens one.
      let calls = 0
      const others = createTcpServer(socket => {
        calls++
        socket.on('error', () => {})
        socket.end('HTTP/1.1 200 OK\r\nContent-Length: 0\r\nConnection: close\r\n\r\n')
      })
      const port = await listen(pages)
      const foreignPort = await listen(others)
      const browser: Browser = await chromium.launch({
        executablePath: process.env.ZELKORA_BROWSER,
        args: [`--host-resolver-rules=MAP *.foreign.test 127.0.0.1:${foreignPort}`],
      })
      await use({
        async open({ policy } = { policy: true }) {
          const page = await browser.newPage()
          await page.goto(`http://127.0.0.1:${port}/${policy ? '' : '?free'}`)
          await page.waitForFunction(() => 'forms' in window)
          return page
        },
        foreign: 'http://www.foreign.test',
        foreignCalls: () => calls,
      })
      await browser.close()
      pages.close()
      others.close()
    },
    { scope: 'worker', timeout: 120_000 },
  ],
})
export { expect } from '@playwright/test'

async function buildFiles(): Promise<Map<string, string | Uint8Array>> {
  const result = await build({
    configFile: false,
    plugins: [tailwindcss()],
    logLevel: 'error',
    root: import.meta.dirname,
    build: {
      write: false,
      minify: false,
      target: 'chrome120',
      modulePreload: false,
      rollupOptions: {
        input: [
          join(import.meta.dirname, 'document-forms.ts'),
          join(import.meta.dirname, '../../renderer/ui/styles/index.css'),
        ],
      },
    },
  })
  const files = new Map<string, string | Uint8Array>()
  if (!('output' in result)) throw new Error('The page was not built')
  let head = ''
  for (const file of result.output) {
    files.set(`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source)
    if (file.type === 'chunk' && file.isEntry) {
      head += `<script type="module" src="/${file.fileName}"></script>`
    }
    if (file.fileName.endsWith('.css')) head += `<link rel="stylesheet" href="/${file.fileName}">`
  }
  return files.set('/', `<!doctype html><html data-theme="light"><head>${head}</head><body></body>`)
}

function typeOf(path: string): string {
  if (path.endsWith('.js')) return 'text/javascript'
  return path.endsWith('.css') ? 'text/css' : 'text/html; charset=utf-8'
}

async function listen(server: ReturnType<typeof createTcpServer>): Promise<number> {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  // Listening on a port, its address is no path.
  return (server.address() as AddressInfo).port
}
