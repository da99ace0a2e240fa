import type { CDPSession } from 'puppeteer-core'
import { WORLD } from '../window/bridge-calls'
import { readyScript } from './ready'

// Where a sheet has a foot of its own, the browser writes none: that names the address of the
// window, which says nothing to anybody.
const SHEET_FOOT = `<style>
  @page { @bottom-right { content: counter(page) "/" counter(pages); font: 8pt sans-serif } }
</style>`

// Prints a document from within the window's page, which shows nothing of it.
export async function printInWindow(page: CDPSession, html: string): Promise<void> {
  const sheets = html.replace('</head>', `${SHEET_FOOT}</head>`)
  const { frameTree } = await page.send('Page.getFrameTree')
  const { executionContextId: contextId } = await page.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: WORLD,
  })
  const { exceptionDetails } = await page.send(
    'Runtime.evaluate',
    {
      expression: `(${printFrame})(${JSON.stringify(sheets)}, ${readyScript('paper')})`,
      contextId,
      awaitPromise: true,
    },
    // The user looks at the preview as long as he likes.
    { timeout: 0 },
  )
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
}

// Sent as text, so it can use nothing from outside.
async function printFrame(
  html: string,
  ready: (page: Document) => Promise<unknown>,
): Promise<void> {
  const frame = document.createElement('iframe')
  // No scripts: what is called here belongs to this world.
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals')
  frame.style.cssText = 'position: fixed; left: -10000px; width: 800px; height: 1000px; border: 0'
  frame.srcdoc = html
  const isLoaded = new Promise(resolve => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  const { title } = document
  try {
    await isLoaded
    const { contentDocument, contentWindow } = frame
    if (!contentDocument || !contentWindow) throw new Error('The frame has no document')
    await ready(contentDocument)
    // Who saves it as a file is offered the name of the window.
    document.title = contentDocument.title
    // The page stands still behind the dialog: what it has to say is drawn before.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve, 50)))
    contentWindow.print()
  } finally {
    document.title = title
    frame.remove()
  }
}
