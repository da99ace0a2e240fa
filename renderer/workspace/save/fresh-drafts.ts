import { isPlainObject, parseDiagramItemBody } from '../../../shared/pages/diagram-body'
import { DEFAULT_ITEM_TITLES } from '../../../shared/records'
import { itemById, useItemsStore } from '../../items'
import { invoke, translateCached as t } from '../../ui'
import { purgeClosedTabs } from '../closed-tabs'
import { useEditorStore } from '../editor-store'
import { tabOf } from '../state'
import type { ViewMode, WorkspaceTab } from '../tab-record'

// A new page or diagram that is closed untouched goes again.

export function isDiscardableFreshDraft(tab: WorkspaceTab): boolean {
  return Boolean(tab.freshDraft) && isBlankDraftContent(tab.viewMode, tab.title, tab.body)
}

// A tab that a restart brings back is a draft still, if nobody has ever written in it.
export function resumeFreshDraft(itemId: string): void {
  const editor = useEditorStore.getState()
  const tab = tabOf(editor, itemId)
  const row = itemById(useItemsStore.getState().items, itemId)
  const isUnwritten = row !== undefined && row.updated_at === row.created_at
  if (isUnwritten && tab && isBlankDraftContent(tab.viewMode, tab.title, tab.body)) {
    editor.markTabFreshDraft(itemId)
  }
}

export function isBlankDraftContent(viewMode: ViewMode, title: string, body: string): boolean {
  if (viewMode === 'diagram') {
    const names = [DEFAULT_ITEM_TITLES.diagram, t('home.newDiagram')]
    return names.includes(title.trim()) && isBlankScene(body)
  }
  const text = body.trim()
  return isNewPageTitle(title) && (text === '' || text === '<p><br></p>')
}

// The name that a page has until its user gives it one.
function isNewPageTitle(title: string): boolean {
  return [DEFAULT_ITEM_TITLES.note, t('create.newPageTitle')].includes(title.trim())
}

// So has a task, which stays when it is closed untouched.
export function isNewTitle(title: string): boolean {
  const ofTask = [DEFAULT_ITEM_TITLES.task, t('home.newTask')]
  return isNewPageTitle(title) || ofTask.includes(title.trim())
}

// The backend has the last word: files, labels or a date keep the item.
export async function discardFreshDraft(itemId: string): Promise<void> {
  purgeClosedTabs(new Set([itemId]))
  try {
    const { discarded, reason } = await invoke('items:discard-draft', { id: itemId })
    if (discarded || reason === 'not-found') useItemsStore.getState().removeLocal(itemId)
  } catch (error) {
    console.error('An untouched draft could not be removed:', error)
  }
}

function isBlankScene(body: string): boolean {
  if (body.trim() === '') return false
  const scene = parseDiagramItemBody(body)
  return (
    scene.kind === 'excalidraw' &&
    !scene.tolerant &&
    scene.payload.elements.every(element => isPlainObject(element) && element.isDeleted === true)
  )
}
