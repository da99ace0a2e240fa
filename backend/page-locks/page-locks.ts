/*
 * Locks a page, and unlocks it either for good or for the time being. The lasting state is the
 * item's `locked` field; a passing unlock only adds the id to `unlockedItems`, and locking takes
 * it out again. Both functions throw a UserError when a condition isn't met, before they change
 * that state.
 */
import type { Item } from '../../shared/records'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { readItem, requireItem } from '../items/rows'
import { changeItem } from '../items/write'
import { isSealedPage, openSealedPage } from '../sync/records/locked-pages'

export function lockItem(context: Basis, id: string): void {
  const item = requireItem(context.store, id)
  if (item.type === 'diagram') throw new UserError('storage.diagramLock')
  // Without the store's password nothing could ever open the page again.
  if (!context.protection.isProtected()) {
    throw new UserError('storage.pageNeedsPassword')
  }
  // The flag and the deletion share one write, so that no locked page is left with its old texts.
  context.store.write(() => {
    changeItem(context, id, { locked: true })
    // The history holds the page's old texts.
    context.store.run('DELETE FROM editor_history WHERE item_id = ?', id)
  })
  context.unlockedItems.delete(id)
  context.emit('items:changed', { projectId: item.project_id })
}

export async function unlockItem(
  context: Basis,
  { id, password, permanent }: { id: string; password: string; permanent: boolean },
): Promise<Item> {
  requireItem(context.store, id)
  const isFromElsewhere = isSealedPage(context.store, id)
  const opened = await openSealedPage(context, id, password)
  if (opened === 'unprotected') throw new UserError('storage.pageNeedsPassword')
  // A page sealed elsewhere is judged by the opening alone, as this store's password needn't be
  // the one it was sealed with.
  const isAllowed = isFromElsewhere || (await context.protection.checkPassword(password))
  // A wrong password outranks a missing key: when both apply, the password is reported.
  const opening = isAllowed ? opened : 'wrong password'
  if (opening === 'wrong password') {
    throw new UserError(isFromElsewhere ? 'storage.lockedElsewhere' : 'storage.wrongPassword')
  }
  if (opening === 'no key') throw new UserError('storage.lockKeyMissing')
  // Read afresh, since the item may have changed or gone during the awaits above.
  const item = requireItem(context.store, id)
  if (permanent) {
    changeItem(context, id, { locked: false })
    context.emit('items:changed', { projectId: item.project_id })
    // The search may read them again.
    context.emit('files:changed', { itemId: id })
  } else {
    // No event: it would drop the search hit that is about to be shown.
    context.unlockedItems.add(id)
  }
  return readItem(context, id)
}
