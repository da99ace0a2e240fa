import { createHash } from 'node:crypto'
import type { Store } from '../store/store'
import { unpackText } from './text-parts'

// The text of a version that isn't the active one; null when it has none of its own.
export function readText(store: Store, versionId: string): string | null {
  const text = store.get<{ base_id: string | null; content: string | Buffer }>(
    'SELECT base_id, content FROM version_texts WHERE version_id = ?',
    versionId,
  )
  if (!text) return null
  if (typeof text.content === 'string') return text.content
  return unpackText(
    text.content,
    text.base_id === null ? '' : (readText(store, text.base_id) ?? ''),
  )
}

// The texts that were told by this one are told whole until they are packed again.
export function dropText(store: Store, versionId: string): void {
  const dependent = store.all<{ id: string }>(
    'SELECT version_id AS id FROM version_texts WHERE base_id = ?',
    versionId,
  )
  for (const { id } of dependent) {
    store.run(
      `UPDATE version_texts SET base_id = NULL, depth = 0, text_key = NULL, preview = NULL, content = ?
       WHERE version_id = ?`,
      readText(store, id),
      id,
    )
  }
  store.run('DELETE FROM version_texts WHERE version_id = ?', versionId)
}

// The same for equal texts alone.
export function textKey(text: string): string {
  return createHash('sha256').update(text).digest('base64url')
}
