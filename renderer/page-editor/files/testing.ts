/*
 * Gives tests a page in a stubbed desktop surrounding. Importing it registers the hooks: before
 * each test the answers are reset and the browser gaps filled, and afterwards the pages opened
 * through page are destroyed and the toasts cleared. A test sets answers by channel, opens a page,
 * waits with settled and compares what shown returns.
 */
import type { Node } from 'prosemirror-model'
import { afterEach, beforeEach, vi } from 'vitest'
import type { AttachedFile } from '../../../shared/channels/files'
import { useToastStore } from '../../ui'
import { EditorSession } from '../editor/editor-session'
import type { Cache } from '../editor/testing'

// Pages with files and pictures, for the tests that import this.

interface Payload {
  fileId?: string
  url?: string
  names?: string[]
}

// The backend: what it answers to each channel, at once or when the test lets it.
export const answers: Record<string, (payload: Payload) => unknown> = {}
let open: EditorSession[]

export const file = (fields: Partial<AttachedFile>): AttachedFile => ({
  id: 'a1',
  item_id: 'n1',
  kind: 'copy',
  name: 'план.pdf',
  mime: 'application/pdf',
  size: 10,
  ...fields,
})

beforeEach(() => {
  open = []
  // Emptied key by key, because the importing tests hold this very object and would not see a new
  // one.
  for (const channel of Object.keys(answers)) delete answers[channel]
  answers['files:list'] = () => []
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  HTMLImageElement.prototype.decode = async () => {}
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  const invoke = async (channel: string, payload: object) => answers[channel]?.(payload) ?? {}
  const desktopOnlyChannels = new Set()
  const hasDroppedFilePath = () => false
  vi.stubGlobal('api', { invoke, on: () => () => {}, hasDroppedFilePath, desktopOnlyChannels })
})
afterEach(() => {
  for (const session of open) session.destroy()
  for (const { id } of useToastStore.getState().toasts) useToastStore.getState().dismiss(id)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * With a cache passed in, a test can hand the same one to several pages; without it there is none.
 */
export function page(value: string, undoCache: Cache | null = null): EditorSession {
  const session = new EditorSession(document.body.appendChild(document.createElement('div')), {
    itemId: 'n1',
    value,
    baseFontPx: 15,
    undoCache,
    events: { onChange() {} },
    getScrollContainer: () => null,
  })
  open.push(session)
  return session
}

export const settled = () => new Promise(resolve => setTimeout(resolve, 5))

// The page in short: its texts, and files in brackets.
export const shown = ({ view }: EditorSession) => view.state.doc.children.flatMap(textsOf)

function textsOf(node: Node): string | string[] {
  // Lists and their items both match, so each is opened up. A list with the items "Раз" and "Два"
  // gives two texts, not one run together.
  if (/list/.test(node.type.name)) return node.children.flatMap(textsOf)
  return node.type.name === 'file_attachment_chip' ? `[${node.attrs.filename}]` : node.textContent
}
