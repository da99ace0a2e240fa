// The first script of both pages: gives them `window.api` before their own program
// starts. Frames inside a page must never get it.
import { fetchAttachments } from './attachment-fetch'
import { connect } from './connection'
import { watchDiskFiles } from './disk-files'
import { askEarly } from './early-answers'
import { offerEditorMenu } from './editor-menu'
import { holdFirstLetters } from './first-letters'
import { holdTab, holdWindow } from './leave-guard'
import { createPageBridge, type PageBridge } from './page-bridge'
import { refuseStrayDrops } from './stray-drops'
import { nameTab } from './tab-name'
import { reportUserInput } from './user-input'

declare global {
  // Written by the server in front of this script.
  var zelkoraHost:
    | (Pick<PageBridge, 'platform' | 'places'> & {
        isApplicationWindow: boolean
        // The id of this page load, and by what it knows the program again.
        load: string
        proof: string
        firstFrame: Record<string, string>
      })
    | undefined
}

if (window === window.top && globalThis.zelkoraHost) {
  const { isApplicationWindow, load, proof, firstFrame, ...facts } = globalThis.zelkoraHost
  for (const [key, text] of Object.entries(firstFrame)) localStorage.setItem(key, text)
  const page = location.pathname.startsWith('/capture') ? 'capture' : 'main'
  const tab = isApplicationWindow ? '' : `&tab=${nameTab()}`
  const address = `ws://${location.host}/socket?page=${page}&load=${load}${tab}`
  const plain = connect(
    first => {
      const messages = first?.map(message => `&first=${encodeURIComponent(message)}`)
      return new WebSocket(address + (messages?.join('') ?? '&again'))
    },
    proof,
    // The address of a tab is over when the program ends, or the store is unlocked elsewhere.
    isApplicationWindow ? 'bridge.unreachable' : 'bridge.ended',
  )
  const connection = offerEditorMenu(page === 'main' ? askEarly(plain) : plain)

  fetchAttachments()
  reportUserInput(connection)
  refuseStrayDrops()
  // The page for quick notes keeps by itself what is not saved yet.
  const isHeld = page === 'main'
  let take = isHeld ? holdFirstLetters() : () => ''
  const letters = {
    takeFirstLetters: () => take(),
    holdFirstLetters() {
      take = holdFirstLetters()
    },
  }
  const own = { ...facts, ...letters }
  if (isApplicationWindow) {
    if (isHeld) holdWindow()
    window.api = createPageBridge(connection, own, watchDiskFiles(), true)
  } else {
    const noFiles = { has: () => false, grant: async () => null }
    const held = isHeld ? holdTab(connection) : connection
    window.api = createPageBridge(held, own, noFiles, false)
  }
}
