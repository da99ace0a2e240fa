/*
 * Shrinks stored version texts in the background. A row in `version_texts` without a `text_key`
 * still waits; packing writes the key, the preview and the smaller content in one update. A text
 * is stored either as parts of the packed version before it or whole, and `depth` counts how many
 * others have to be read to restore it.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { ItemVersion } from '../../shared/records'
import type { Store } from '../store/store'
import { marksOf } from './read'
import { newLetters, packParts, packWhole, partsOf } from './text-parts'
import { readText } from './texts'

// Reading a text takes no more others than this.
const MAX_DEPTH = 24

// Makes the texts of older versions small, one by one, while nobody waits for it.
export async function packVersions(store: Store): Promise<void> {
  // Oldest first, since `baseOf` accepts only packed versions: each text then finds its
  // predecessor already done.
  const waiting = store.all<{ id: string }>(
    `SELECT id FROM version_texts JOIN item_versions ON id = version_id
     WHERE text_key IS NULL ORDER BY created_at`,
  )
  for (const { id } of waiting) {
    // Gives other work a turn between two texts.
    await nextTurn()
    await packVersion(store, id)
  }
}

interface Unpacked extends Pick<ItemVersion, 'id' | 'item_id' | 'created_at' | 'item_type'> {
  snapshot: string
  body: string
}

async function packVersion(store: Store, id: string): Promise<void> {
  const version = store.get<Unpacked>(
    `SELECT id, item_id, created_at, item_type, snapshot, content AS body
     FROM version_texts JOIN item_versions ON id = version_id
     WHERE version_id = ? AND text_key IS NULL`,
    id,
  )
  // Since the list was read, the version may have been deleted, packed or made active, which drops
  // its text.
  if (!version) return
  const { body, snapshot } = version
  const { text_key, preview } = marksOf({ ...version, snapshot: JSON.parse(snapshot) })
  const keep = (content: Buffer, base: Base | null) =>
    store.write(() =>
      store.run(
        `UPDATE version_texts SET base_id = ?, depth = ?, text_key = ?, preview = ?, content = ?
         WHERE version_id = ? AND content = ?`,
        base?.id ?? null,
        base ? base.depth + 1 : 0,
        text_key,
        JSON.stringify(preview),
        content,
        id,
        // While a whole text is being packed, the version can become the active one and get
        // another text.
        body,
      ),
    )

  const base = baseOf(store, version)
  const parts = base && partsOf(body, readText(store, base.id) ?? '')
  // Parts pay only while less than a quarter is new: of 8000 letters, 1999 new ones go into parts,
  // 2000 make it whole.
  if (parts && newLetters(parts) < body.length / 4) keep(packParts(parts), base)
  else keep(await packWhole(body), null)
}

interface Base {
  id: string
  depth: number
}

// The version before this one.
function baseOf(store: Store, { item_id, created_at }: Unpacked): Base | null {
  const before = store.get<Base>(
    `SELECT id, depth FROM item_versions JOIN version_texts ON version_id = id
     WHERE item_id = ? AND created_at < ? AND text_key IS NOT NULL
     ORDER BY created_at DESC LIMIT 1`,
    item_id,
    created_at,
  )
  // A base of depth 23 gives a text of depth 24. One of depth 24 is refused, so the next text is
  // stored whole and begins again at 0.
  return before && before.depth < MAX_DEPTH ? before : null
}
