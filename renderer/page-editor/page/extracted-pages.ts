import type { Node } from 'prosemirror-model'
import { isSameValue } from '../../../shared/lists/same-value'
import type { Item } from '../../../shared/records'
import { useItemsStore } from '../../items'
import { invoke } from '../../ui'
import { tabOf, useEditorStore } from '../../workspace'

// Pages made of what stood in another. With an undo the text is back in its place, and the page would
// be a second copy of it: it goes to the trash, and comes back with a redo, also after a restart.

interface Extracted {
  made: Item
  // Of what stood in the place of the page, the largest block.
  text: Node | undefined
  isEmbedded: boolean
  isInTrash: boolean
  settled: Promise<void>
}

// Those made since the window was opened.
const extracted = new Map<string, Extracted>()

export function rememberExtracted(made: Item, blocks: readonly Node[]): void {
  const [text] = blocks.toSorted((a, b) => b.nodeSize - a.nodeSize)
  const settled = Promise.resolve()
  extracted.set(made.id, { made, text, isEmbedded: true, isInTrash: false, settled })
}

// After a step of the history of a page.
export function settleExtracted(pageId: string | null, before: Node, after: Node): void {
  const [had, has] = [embeddedPages(before), embeddedPages(after)]
  for (const id of has) {
    // Undone in an earlier run: the page may be the only one that has the text now.
    const isOlder = !had.has(id) && !extracted.has(id)
    const isTextGone = isOlder && after.textContent.length < before.textContent.length
    if (isTextGone) bringBack(id).catch(error => console.error('A page did not come back:', error))
  }
  for (const [id, page] of extracted) {
    if (had.has(id) === has.has(id)) continue
    // The page can also leave without its text coming back: then it is the only one that has it.
    const isBack = holds(after, page.text) && !holds(before, page.text)
    if (had.has(id) && !isBack) continue
    page.isEmbedded = has.has(id)
    page.settled = page.settled
      .then(() => settle(page, pageId))
      .catch(error => console.error('An extracted page could not follow its text:', error))
  }
}

function embeddedPages(doc: Node): ReadonlySet<string> {
  const ids = new Set<string>()
  doc.descendants(({ type, attrs }) => {
    if (type.name === 'page_embed') ids.add(attrs.pageId)
  })
  return ids
}

function holds(doc: Node, block: Node | undefined): boolean {
  let isFound = false
  doc.descendants(node => {
    isFound ||= block?.eq(node) === true
    return !isFound
  })
  return isFound
}

// From the trash, if it is there.
async function bringBack(id: string): Promise<void> {
  const item = await invoke('items:trash-restore', { id })
  if (item) useItemsStore.getState().updateLocal(item)
}

async function settle(page: Extracted, textPageId: string | null): Promise<void> {
  const { id } = page.made
  if (page.isEmbedded && page.isInTrash) {
    await bringBack(id)
    page.isInTrash = false
  } else if (!page.isEmbedded && !page.isInTrash && (await isUntouched(page.made, textPageId))) {
    await invoke('items:delete', { id })
    page.isInTrash = true
    useEditorStore.getState().closeTab(id)
    useItemsStore.getState().removeLocal(id)
  }
}

// What the user gives a page. The program itself sets none of it later.
const GIVEN = [
  ...(['title', 'body', 'checklist', 'labels', 'due_date', 'scheduled_at', 'recurrence'] as const),
  ...(['on_board', 'status', 'priority', 'project_id', 'sidebar_folder_id', 'locked'] as const),
]

// Whoever has written on in it or planned with it keeps it, and so do other pages that show it or lead
// to it.
async function isUntouched(made: Item, textPageId: string | null): Promise<boolean> {
  const { id } = made
  const now = await invoke('items:get', { id })
  const users = await invoke('items:backlinks', { id })
  const files = await invoke('files:list', { itemId: id })
  const isBeingWritten = tabOf(useEditorStore.getState(), id)?.dirty === true
  const isUsed =
    isBeingWritten ||
    users.some(user => user.id !== textPageId) ||
    // Those that its text has brought along are of the other page.
    files.some(file => file.item_id === id)
  return !isUsed && now !== null && GIVEN.every(field => isSameValue(now[field], made[field]))
}
