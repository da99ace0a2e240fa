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
      // Downloads an empty file there, which the caller then replaces.
      const path = await helper.run(`(${saveEmptyFile})(${JSON.stringify(name)})`)
      return typeof path === 'string' ? path : null
    },
    async openFile(extensions) {
      const { objectId } = await ask(`(${chooseFile})(${JSON.stringify(extensions.join())})`)
      if (!objectId) return null
      const { path } = await page.send('DOM.getFileInfo', { objectId })
      return path || null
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
  id: number
  state: string
  filename: string
}

// The part of the extensions' interface that is used here.
declare const chrome: {
  downloads: {
    download(options: object): Promise<number>
    search(query: { id: number }): Promise<Download[]>
    erase(query: { id: number }): Promise<unknown>
  }
}

async function saveEmptyFile(name: string): Promise<string | null> {
  const { downloads } = chrome
  let id: number
  try {
    // A type that says nothing leaves the name its extension.
    const url = 'data:application/octet-stream,'
    id = await downloads.download({ url, filename: name, saveAs: true })
  } catch (error) {
    if (String(error).includes('USER_CANCELED')) return null
    throw error
  }
  for (;;) {
    const [download] = await downloads.search({ id })
    if (download?.state !== 'in_progress') {
      await downloads.erase({ id })
      return download?.state === 'complete' ? download.filename : null
    }
    await new Promise(resolve => setTimeout(resolve, 100))
  }
}
