/*
 * Writes an item into its table as near to what its record asks for as the other rows allow.
 * `showItem` first settles project, folder and address, then stores the row, and then claims the
 * present and former addresses for it. Whatever falls short comes back in `Shown`, as something to
 * wait for or as unsettled.
 */
import { emptyFields } from '../../items/fields'
import type { ItemRow } from '../../items/rows'
import { keepSlug } from '../../items/slugs'
import { changedFields, storeItem, storeNewItem } from '../../items/write'
import type { Store } from '../../store/store'
import { newVersionId } from '../../versions/keep'
import type { LiveState } from '../merge'
import { addressOf } from './addresses'
import { type Columns, valuesOf } from './kinds'
import type { Local } from './news'
import { isFolderOf, lookAgainAt, type Shown, standsFor } from './show-place'

// Inside a write.
export function showItem(local: Local, id: string, live: LiveState, columns: Columns): Shown {
  const { store } = local
  const present = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', id)
  const { body, ...asked } = columns
  // The kinds name every column but those that are this device's own.
  const wanted = {
    ...emptyFields,
    active_version_id: null,
    deletion_id: null,
    ...present,
    ...asked,
    id,
  } as ItemRow

  const shown: Shown = { values: null }
  // In the trash an item needs no place.
  if (wanted.deleted_at === null && !standsFor(local, `project/${wanted.project_id}`)) {
    // A new item is not stored at all until its project stands. One that is here stays in its
    // project, and in the trash if it lay there, while its other fields still change.
    shown.waitsFor = `project/${wanted.project_id}`
    if (!present) return shown
    const { deleted_at, project_id, sidebar_folder_id, slug } = present
    Object.assign(wanted, { deleted_at, project_id, sidebar_folder_id, slug })
  }
  const folder = wanted.sidebar_folder_id
  if (wanted.deleted_at === null && folder !== null) {
    // The project is compared first, because `standsFor` can bring a deleted folder back. A folder
    // that isn't known yet passes the comparison and is then waited for.
    if (!isFolderOf(local, folder, wanted.project_id)) shown.isUnsettled = true
    else if (!standsFor(local, `item-folder/${folder}`)) shown.waitsFor ??= `item-folder/${folder}`
    if (shown.waitsFor || shown.isUnsettled) wanted.sidebar_folder_id = null
  }
  // Nobody can take back here what another device deleted.
  if (wanted.deleted_at !== present?.deleted_at) wanted.deletion_id = null
  const slug = freeAddress(store, wanted)
  if (slug !== wanted.slug) shown.isUnsettled = true
  wanted.slug = slug

  const text = String(body)
  if (present) {
    const changed = changedFields(store, present, wanted, text)
    storeItem(local, present, wanted, { changed, body: text, keeps: true })
    // The history holds the page's old texts.
    if (wanted.locked) store.run('DELETE FROM editor_history WHERE item_id = ?', id)
  } else {
    storeNewItem(local, { ...wanted, active_version_id: newVersionId() }, text)
  }
  const former = Object.keys(live.fields).flatMap(addressOf)
  const addresses = [[wanted.project_id, slug], ...former] as const
  // Of two moves at once one never happened.
  if (present) {
    store.run(
      `DELETE FROM item_slugs WHERE item_id = ? AND json_array(project_id, slug) NOT IN (
         SELECT json(value) FROM json_each(?))`,
      ...[id, JSON.stringify(addresses)],
    )
  }
  for (const [project, slug] of addresses) {
    if (isFree(store, project, slug, wanted)) takeAddress(local, project, slug, id)
    else shown.isUnsettled = true
  }
  // Taken from `wanted`, not from `columns`: the place and the address may differ from what was
  // asked.
  shown.values = valuesOf('item', { ...wanted, body: text } as unknown as Columns)
  return shown
}

type Claim = Pick<ItemRow, 'id' | 'created_at'>

// L2. Who was there first keeps the address. The other's gets a part of its id.
function freeAddress(store: Store, item: ItemRow): string {
  const { id, project_id, slug } = item
  if (isFree(store, project_id, slug, item)) return slug
  for (let length = 6; ; length++) {
    // At most 64 characters: 57 of the slug, a hyphen and 6 of the id. So `plan` with an id ending
    // in `a1b2c3` becomes `plan-a1b2c3`, and if that isn't free either, 7 of the id are tried.
    const other = `${slug.slice(0, 63 - length)}-${id.slice(-length)}`
    if (isFree(store, project_id, other, item)) return other
  }
}

function isFree(store: Store, project: string, slug: string, { id, created_at }: Claim): boolean {
  // The item created earlier wins, and of two created at the same time the one with the smaller
  // id, so the outcome doesn't hang on which of them arrived first.
  const owner = ownerOf(store, project, slug)
  if (!owner || owner.id === id) return true
  return owner.created_at === created_at ? id < owner.id : created_at < owner.created_at
}

/**
 * Doesn't compare the claims itself: `isFree` has to be asked before, or an older item would lose
 * its address.
 */
function takeAddress(local: Local, project: string, slug: string, id: string): void {
  const { store } = local
  const owner = ownerOf(store, project, slug)
  if (owner?.id === id) return
  if (!owner) {
    keepSlug(store, project, slug, id)
    return
  }
  store.run(
    'UPDATE item_slugs SET item_id = ? WHERE project_id = ? AND slug = ?',
    ...[id, project, slug],
  )
  // The former owner may still show this slug. Once it is shown again, `freeAddress` finds it
  // another.
  lookAgainAt(local, `item/${owner.id}`)
}

function ownerOf(store: Store, project: string, slug: string): Claim | undefined {
  return store.get<Claim>(
    `SELECT items.id, items.created_at FROM item_slugs JOIN items ON items.id = item_id
     WHERE item_slugs.project_id = ? AND item_slugs.slug = ?`,
    ...[project, slug],
  )
}
