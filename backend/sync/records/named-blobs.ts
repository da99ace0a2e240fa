import { namedBlobs } from '../../blobs/blob-refs'
import type { RecordState, Value } from '../merge'

// The attachments, by the hash of their content, without which a record is not whole. A page that
// came sealed names none until its password was given.
export function blobsOf({ live }: RecordState): Set<string> {
  const hashes = namedBlobs(textsIn(live?.text?.value ?? live?.fields.text?.value).join('\n'))
  const content = live?.fields.content?.value
  if (typeof content === 'object' && content !== null && !Array.isArray(content)) {
    if (typeof content.hash === 'string') hashes.add(content.hash)
  }
  return hashes
}

function textsIn(value: Value | undefined): string[] {
  if (typeof value === 'string') return [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : []
}
