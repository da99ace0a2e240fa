import type { AttachedFile } from '../../shared/channels/files'
import type { Item, ItemSummary } from '../../shared/records'
import { isPage } from '../../shared/records'
import { collator } from '../../shared/text/collator'
import { flushPendingEditorSaves } from '../shell'
import { invoke, translateCached as t, userError } from '../ui'

// What is typed but not stored yet would be missing. Rejects with a text for the user.
export async function storeOpenTabs(): Promise<void> {
  const isStored = await flushPendingEditorSaves().catch(error => {
    console.error('[export]', error)
    return false
  })
  if (!isStored) throw userError(t('editorOpen.unsavedFlushWarn'))
}

// Pages with their bodies, in the same order. A diagram is read when it is drawn.
export async function fetchExportItemsWithBodies(
  summaries: readonly ItemSummary[],
): Promise<(Item | ItemSummary)[]> {
  const items: (Item | ItemSummary)[] = []
  for (let at = 0; at < summaries.length; at += READ_AT_ONCE) {
    const read = await Promise.all(
      summaries
        .slice(at, at + READ_AT_ONCE)
        .map(each => (isPage(each) ? invoke('items:get', { id: each.id }) : each)),
    )
    items.push(...read.filter(item => item !== null))
  }
  return items
}

const READ_AT_ONCE = 20

export function bodyOf(item: Item | ItemSummary): string {
  return ('body' in item && item.body) || ''
}

export function isLockedPage(item: ItemSummary): boolean {
  return isPage(item) && item.locked === true
}

// The files of each page, in its text or beside it.
export async function readAttachedFiles(
  items: readonly (Item | ItemSummary)[],
): Promise<Map<string, AttachedFile[]>> {
  const files = new Map<string, AttachedFile[]>()
  const pages = items.filter(item => isPage(item) && !isLockedPage(item))
  for (let at = 0; at < pages.length; at += READ_AT_ONCE) {
    const read = pages.slice(at, at + READ_AT_ONCE).map(async ({ id: itemId }) => {
      files.set(itemId, await invoke('files:list', { itemId }))
    })
    await Promise.all(read)
  }
  return files
}

const byTitle = collator('ru')

// Of equal ones the older comes first: it keeps the name of its file when a new one comes.
export function inTitleOrder<Titled extends Pick<ItemSummary, 'title' | 'created_at'>>(
  items: readonly Titled[],
): Titled[] {
  return [...items].sort(
    (a, b) =>
      byTitle.compare(a.title, b.title) || Date.parse(a.created_at) - Date.parse(b.created_at),
  )
}

// Thousands of pages take seconds: the window goes on between them.
export function createBreaks(): () => Promise<void> | undefined {
  let last = performance.now()
  return () => {
    if (performance.now() - last < LONGEST_WORK_MS) return
    return new Promise(resolve => {
      setTimeout(() => {
        last = performance.now()
        resolve()
      })
    })
  }
}

const LONGEST_WORK_MS = 30
