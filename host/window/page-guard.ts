import type { CDPSession, Protocol } from 'puppeteer-core'
import { attachmentPath } from '../../shared/attachments/path'

// Open tabs hold unsaved text, so nothing leads the window away from its page: no link, form,
// key, dropped file or address.
export async function guardPage(
  page: CDPSession,
  address: string,
  // The window begins there, and is led on to `address`.
  startAddress?: string,
): Promise<void> {
  page.on('Fetch.requestPaused', event => {
    // The page can have given the request up in the meantime.
    answerRequest(page, address, event, startAddress).catch(() => {})
  })
  await Promise.all([
    page.send('Fetch.enable', {
      patterns: [{ resourceType: 'Document' }, { urlPattern: 'zelkora-attachment:*' }],
    }),
    page.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${guardFrame})()`,
      worldName: 'zelkora-guard',
    }),
  ])
}

async function answerRequest(
  page: CDPSession,
  address: string,
  { requestId, request }: Protocol.Fetch.RequestPausedEvent,
  startAddress?: string,
): Promise<void> {
  // Stored texts name their pictures by a scheme that no browser loads.
  const picture = attachmentPath(request.url)
  if (picture) {
    const responseHeaders = [{ name: 'Location', value: new URL(picture, address).href }]
    await page.send('Fetch.fulfillRequest', { requestId, responseCode: 302, responseHeaders })
  } else if (request.url === address || request.url === startAddress) {
    // Frames inside the page get their documents as text and ask for none.
    await page.send('Fetch.continueRequest', { requestId })
  } else {
    // The window then stays as it is, without an error page.
    await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  }
}

// Runs in each frame, beside the page's own scripts and unseen by them: takes from the
// browser what would open another window and the page has not handled. It is sent as
// text, so it can use nothing from outside.
function guardFrame(): void {
  const isMac = /Mac/.test(navigator.platform)

  // New window, tab, source, history, downloads, file, save, bookmarks, clear.
  const plainKeys = isMac ? [...'ntos'] : [...'ntuhjos']
  const shiftKeys = [...'nto']
  cancelUnhandled('keydown', event => {
    if (event.key === 'F1') return true
    if (isMac ? !event.metaKey : !event.ctrlKey) return false
    if (event.key === 'Delete') return event.shiftKey
    // The browser knows a letter also by its key's place on other keyboards than Latin ones.
    const letter = /^[a-z]$/i.test(event.key) ? event.key : event.code.replace('Key', '')
    return (event.shiftKey ? shiftKeys : plainKeys).includes(letter.toLowerCase())
  })
  cancelUnhandled('click', isOutwardLink)
  cancelUnhandled('auxclick', isOutwardLink)

  function isOutwardLink(event: MouseEvent): boolean {
    const link = event
      .composedPath()
      .find(node => node instanceof HTMLAnchorElement || node instanceof SVGAElement)
    if (!link) return false
    if (link instanceof SVGAElement) return true
    const isInPage = link.getAttribute('href')?.startsWith('#') && event.button === 0
    return link.href !== '' && !link.hasAttribute('download') && !isInPage
  }

  function cancelUnhandled<Name extends 'keydown' | 'click' | 'auxclick'>(
    name: Name,
    isUnwanted: (event: WindowEventMap[Name]) => boolean,
  ): void {
    const cancel = (event: WindowEventMap[Name]) => {
      if (!event.defaultPrevented && isUnwanted(event)) event.preventDefault()
    }
    // Added anew for each event, so that it comes after every listener of the page.
    window.addEventListener(
      name,
      () => {
        window.removeEventListener(name, cancel)
        window.addEventListener(name, cancel)
      },
      true,
    )
  }
}
