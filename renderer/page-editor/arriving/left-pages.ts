import type { Node } from 'prosemirror-model'
import { Transform } from 'prosemirror-transform'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { isPage, isTextPage } from '../../../shared/records'
import { textMark } from '../../../shared/text/text-mark'
import { workspacePorts } from '../../shell'
import { type ArrivedBlock, runInOpenPage } from '../../transfer'
import { invoke } from '../../ui'
import {
  addStep,
  flushPaneOf,
  getNoteHistory,
  setNoteHistoryFromStepLog,
  tabOf,
  useEditorStore,
} from '../../workspace'
import { htmlToDoc } from '../core/page-reader'
import { putBlocks } from '../put-lines'
import type { StoredPicture } from './pictures'
import type { LeftPlace } from './places'

// What comes when nobody looks at its page any more is written into the text that waits there, or it
// would be lost with the window.

// The placeholder with this token becomes the picture, also where an undo brings it back.
export function bringPictureToLeftPage(
  itemId: string,
  token: string,
  picture: StoredPicture,
): Promise<void> {
  const withPicture = (html: string) => withStoredPicture(html, token, picture)
  return writeIntoLeftPage(itemId, withPicture, () => {
    const history = getNoteHistory(itemId)
    const stack = history?.stack.map(entry => ({ ...entry, html: withPicture(entry.html) }))
    if (history && stack) setNoteHistoryFromStepLog(itemId, null, { ...history, stack })
  })
}

// A file or diagram comes where it was pasted or dropped, and can be taken back there.
export async function bringBlockToLeftPage(
  itemId: string,
  place: LeftPlace,
  block: ArrivedBlock,
): Promise<void> {
  // It can show in another pane by now.
  if (runInOpenPage(itemId, block)) return
  const bring = (html: string) => withBlock(html, place, block)
  await writeIntoLeftPage(itemId, bring, (before, after) => {
    const getHistory = () => getNoteHistory(itemId)
    const setNoteHistory = (state: NonNullable<ReturnType<typeof getHistory>>) =>
      setNoteHistoryFromStepLog(itemId, null, state)
    addStep({ getNoteHistory: getHistory, setNoteHistory }, before, after)
  })
}

// `bring` answers the same text when it has no place for it.
async function writeIntoLeftPage(
  itemId: string,
  bring: (html: string) => string,
  note: (before: string, after: string) => void,
): Promise<void> {
  const openTab = () => tabOf(useEditorStore.getState(), itemId)
  try {
    const shown = openTab()?.body
    // Whoever shows the page has put it into its place by now, and told so or will.
    if (shown !== undefined && bring(shown) !== shown) flushPaneOf(itemId)
    const tab = openTab()
    if (!tab || tab.loading) {
      // The next one would go on from a text without this one.
      await workspacePorts.writeInTurn(itemId, () => writeIntoStoredPage(itemId, bring))
      return
    }
    const body = tab.viewMode === 'rich' ? bring(tab.body) : tab.body
    if (body === tab.body) return
    useEditorStore.getState().updateTabBody(itemId, body)
    note(tab.body, body)
  } catch (error) {
    // It is attached to the page all the same.
    console.error('What came late could not be written into its page:', error)
  }
}

async function writeIntoStoredPage(itemId: string, bring: (html: string) => string): Promise<void> {
  const item = await invoke('items:get', { id: itemId })
  // A page with a lock may show nothing of its text.
  const isReadable = item && !(item.locked && !item.body)
  if (!isReadable || !isPage(item) || isTextPage(item)) return
  const before = item.body ?? ''
  const body = bring(before)
  if (body === before) return
  // Another window can write there meanwhile.
  const beginning = { began_from: textMark(before), began_text: before }
  await invoke('items:update', { id: itemId, body, ...beginning })
}

export function arrivedAttrs(picture: StoredPicture): object {
  return { ...picture, pendingToken: '', pendingUrl: '' }
}

function withStoredPicture(html: string, token: string, picture: StoredPicture): string {
  if (!html.includes(token)) return html
  const page = new Transform(htmlToDoc(html))
  page.doc.descendants(({ attrs }, pos) => {
    if (attrs.pendingToken !== token) return
    for (const [name, value] of Object.entries(arrivedAttrs(picture))) {
      page.setNodeAttribute(pos, name, value)
    }
  })
  return canonicalizeNoteDocForPersist(page.doc)
}

function withBlock(html: string, left: LeftPlace, block: ArrivedBlock): string {
  const doc = htmlToDoc(html)
  const page = new Transform(doc)
  putBlocks(page, placeIn(doc, left), [nodeOf(block)])
  return canonicalizeNoteDocForPersist(page.doc)
}

export function nodeOf(block: ArrivedBlock): Node {
  if (block.kind === 'insert-diagram') {
    return zelkoraSchema.node('diagram_embed', { diagramId: block.diagramId })
  }
  const { chipKind: kind, ...file } = block.chip
  return zelkoraSchema.node('file_attachment_chip', { ...file, kind })
}

// The text may have been written in since: a place behind the change moves with it, and one inside
// of it comes to its end.
function placeIn(doc: Node, left: LeftPlace): number {
  const { doc: before } = left
  const $left = before.resolve(left.to)
  const { parent, parentOffset } = $left
  // At the end of a line it comes behind that, and behind what came there before.
  const isBehindLine =
    parent.isTextblock && parentOffset > 0 && parentOffset === parent.content.size
  const to = isBehindLine ? $left.after() : left.to
  const start = before.content.findDiffStart(doc.content)
  const end = before.content.findDiffEnd(doc.content)
  if (start === null || end === null || to < start) return Math.min(to, doc.content.size)
  // Where the same letters stand on both sides, the two overlap.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  return end.b + overlap + Math.max(0, to - end.a - overlap)
}
