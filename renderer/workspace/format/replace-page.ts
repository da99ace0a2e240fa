import { PAGE_CONVERT_BUSY_CHARS } from '../../../shared/limits'
import type { Item } from '../../../shared/records'
import { useItemsStore } from '../../items'
import { useConvertBusyStore } from '../../shell'
import { isAnyModalOpen, isFocusLost } from '../../ui'
import { useEditorStore } from '../editor-store'
import { awaitPage } from '../keyboard/awaited-page'
import { focusActivePage } from '../save/pane-registry'
import { changeTabTitle, patchSidebarTitle } from '../save/tab-titles'
import { enqueueTabWrite, noteWrite } from '../save/write-queue'
import { tabOf } from '../state'

// Shows what the backend has made of an open page, in the editor for it. `request` has one turn
// of the page's writes: no save comes between what it reads and its answer, and nothing is typed
// into the page meanwhile. Without an item the page stays as it is.
export async function replacePage(
  itemId: string,
  length: number,
  request: () => Promise<Item | null>,
): Promise<void> {
  const isLong = length >= PAGE_CONVERT_BUSY_CHARS
  const allowInput = blockInput(isLong)
  // What is typed during a short one goes into the page that comes of it.
  const page = isLong ? null : awaitPage(itemId)
  try {
    await nextPaint()
    await enqueueTabWrite(itemId, async () => {
      noteWrite(itemId)
      const item = await request()
      // First: an editor that takes no input doesn't take the keyboard either.
      allowInput()
      if (item) showItem(item)
    })
  } finally {
    allowInput()
    page?.end()
    // The menu that had the keyboard went with the old editor.
    requestAnimationFrame(() => {
      if (isFocusLost() && !isAnyModalOpen()) focusActivePage()
    })
  }
}

function blockInput(isLong: boolean): () => void {
  const { begin, end } = useConvertBusyStore.getState()
  begin(isLong)
  let isBlocked = true
  return () => {
    if (isBlocked) end(isLong)
    isBlocked = false
  }
}

function showItem(item: Item): void {
  const before = tabOf(useEditorStore.getState(), item.id)
  useItemsStore.getState().updateLocal(item)
  useEditorStore.getState().reloadTabFromItem(item)
  patchSidebarTitle(item.id, item.title)
  // The field of the title is open all the time.
  if (before && before.title !== before.savedTitle) changeTabTitle(item.id, before.title)
}

// Until then a key could still reach the editor. A window that is hidden paints nothing.
function nextPaint(): Promise<void> {
  return new Promise(resolve => {
    const timer = setTimeout(resolve, 100)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      setTimeout(resolve)
    })
  })
}
