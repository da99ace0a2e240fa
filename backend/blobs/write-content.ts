import { createHash } from 'node:crypto'
import { open } from '../disk/own-files'
import type { BlobContent } from './blob-content'
import { HEAD_BYTES, Sealer } from './sealed'

export type Content = Iterable<Uint8Array> | AsyncIterable<Uint8Array>

// Writes a new file and answers the hash of the content when that survives a power cut. With a key
// it is sealed, for a file of that name or else of its hash.
export async function writeContent(
  path: string,
  content: Content,
  key: Uint8Array | null,
  name?: string,
): Promise<string> {
  const sha256 = createHash('sha256')
  const sealer = key && new Sealer(key)
  const file = await open(path, 'wx', 0o600)
  try {
    if (sealer) await file.writeFile(Buffer.alloc(HEAD_BYTES))
    for await (const part of content) {
      sha256.update(part)
      await file.writeFile(sealer ? sealer.push(part) : part)
    }
    const hash = sha256.digest('hex')
    if (sealer) {
      const { head, rest } = sealer.end(name ?? hash)
      await file.writeFile(rest)
      await file.write(head, 0, HEAD_BYTES, 0)
    }
    await file.sync()
    return hash
  } finally {
    await file.close()
  }
}

// The same from another file, under the name that it has there. What is damaged is kept as far as
// it goes. Answers whether the content still has its hash.
export async function rewriteContent(
  content: BlobContent,
  path: string,
  hash: string,
  key: Uint8Array | null,
  signal?: AbortSignal,
): Promise<boolean> {
  content.acceptDamage()
  try {
    return (await writeContent(path, content.parts(signal), key, hash)) === hash
  } finally {
    await content.close()
  }
}
