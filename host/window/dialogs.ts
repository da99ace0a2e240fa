import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Browser, CDPSession } from 'puppeteer-core'
import type { DialogPort } from '../../backend/ports'
import { closeStray, isTools } from './app-browser'
import { WORLD } from './bridge-calls'
import type { Helper } from './helper'

// The system's own dialogs, which the browser shows for us. Its pages learn no path from them and
// can't answer in their user's place.
export interface BrowserDialogs extends Pick<DialogPort, 'saveFile' | 'openFile'> {
  confirm(question: string): Promise<boolean>
}

export function createDialogs(page: CDPSession, helper: Helper): BrowserDialogs {
  // Beside the page's own program, which reaches nothing there.
  async function ask(expression: string) {
    const { frameTree } = await page.send('Page.getFrameTree')
    const { executionContextId: contextId } = await page.send('Page.createIsolatedWorld', {
      frameId: frameTree.frame.id,
      worldName: WORLD,
    })
    const { result } = await page.send(
      'Runtime.evaluate',
      { expression, contextId, awaitPromise: true, userGesture: true },
      { timeout: 0 },
    )
    return result
  }

  return {
    async confirm(question) {
      const { value } = await ask(`confirm(${JSON.stringify(question)})`)
      return value === true
    },
    async saveFile(name) {
      // Whoever else is attached to the browser may have it store downloads without a question.
      await page.send('Browser.setDownloadBehavior', { behavior: 'default' })
      const endless = await serveForEver()
      try {
        const asked = [endless.address, proposed(name)].map(each => JSON.stringify(each))
        const path = await helper.run(`(${chooseName})(${asked})`)
        return typeof path === 'string' ? path : null
      } finally {
        endless.close()
      }
    },
    async openFile(extensions) {
      const { objectId } = await ask(`(${chooseFile})(${JSON.stringify(extensions.join())})`)
      if (!objectId) return null
      const { path } = await page.send('DOM.getFileInfo', { objectId })
      return path || null
    },
  }
}

// Without what the browser refuses in a name: signs that nobody sees, and these in front.
function proposed(name: string): string {
  return name.replace(/[\p{Cc}\p{Cf}\p{Noncharacter_Code_Point}]/gu, '').replace(/^[~. ]+/, '')
}

async function serveForEver(): Promise<{ address: string; close(): void }> {
  const server = createServer((_, response) => {
    // A type that says nothing leaves the name its extension.
    const type = { 'Content-Type': 'application/octet-stream', 'X-Content-Type-Options': 'nosniff' }
    // Without a byte: the browser would leave its half of a file on a disk that is full.
    response.writeHead(200, type).flushHeaders()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

// Closes what holds up the page: a question, and the preview of a print. And the developer's tools,
// which see through everything that covers a page.
export async function closeDialogs(browser: Browser, page: CDPSession): Promise<void> {
  // Fails when there is no question.
  await page.send('Page.handleJavaScriptDialog', { accept: false }).catch(() => {})
  await Promise.allSettled(browser.targets().filter(isTools).map(closeStray))
  const previews = browser.targets().filter(each => each.url().startsWith('chrome://print'))
  for (const preview of previews) {
    const session = await preview.createCDPSession()
    // The preview's own way to say that the user cancels. It can't be closed as a page.
    await session.send('Runtime.evaluate', { expression: "chrome.send('dialogClose')" })
  }
}

// Both functions are sent as text, so they can use nothing from outside.

function chooseFile(accept: string): Promise<File | null> {
  return new Promise(resolve => {
    const field = document.createElement('input')
    field.type = 'file'
    field.accept = accept
    field.onchange = () => resolve(field.files?.[0] ?? null)
    field.oncancel = () => resolve(null)
    field.click()
  })
}

interface Download {
  filename: string
  error?: string
}

// The part of the extensions' interface that is used here.
declare const chrome: {
  downloads: {
    download(options: object): Promise<number>
    search(query: { id: number }): Promise<Download[]>
    cancel(id: number): Promise<unknown>
    erase(query: { id: number }): Promise<unknown>
  }
}

// The browser asks for a place only to download something there, and would empty the file of that name
// at once. This download is given up as soon as the place is known.
async function chooseName(url: string, name: string): Promise<string | null> {
  const { downloads } = chrome
  const download = (filename: string) => downloads.download({ url, filename, saveAs: true })
  let id: number
  try {
    id = await download(name).catch(error => {
      // So it is with names that a system keeps for itself: "desktop.ini", "Site.url".
      if (String(error).includes('Invalid filename')) return download(`_${name}_`)
      throw error
    })
  } catch (error) {
    if (String(error).includes('USER_CANCELED')) return null
    throw error
  }
  for (;;) {
    const [{ error = '', filename = '' } = {}] = await downloads.search({ id })
    if (filename || error) {
      await downloads.cancel(id)
      await downloads.erase({ id })
      if (filename || error === 'USER_CANCELED') return filename || null
      throw new Error(error)
    }
    await new Promise(resolve => setTimeout(resolve, 100))
  }
}
