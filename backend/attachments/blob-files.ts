import { createHash } from 'node:crypto'
import { existsSync, renameSync, rmSync, statSync } from 'node:fs'
import { type FileHandle, mkdir, open, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { randomId } from '../ids'

// The contents of pictures and copied files, each once, in a file named by its SHA-256.
// A file has its name only when it is whole and safe on the disk.
export class BlobFiles {
  // Where contents lie until they have their name.
  readonly incoming: string

  constructor(private readonly folder: string) {
    this.incoming = join(folder, 'incoming')
    try {
      // What a run left that ended in the middle of writing.
      rmSync(this.incoming, { recursive: true, force: true })
    } catch {
      // Another program holds a file there: the next start tries again.
    }
  }

  // Resolves when the content survives a power cut. `enter` writes it down in the store,
  // in the same moment in which the file is there: nothing can remove it in between.
  async add(
    content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
    enter: (hash: string) => void,
  ): Promise<string> {
    await this.makeFolder()
    const part = join(this.incoming, randomId(16))
    try {
      const hash = await writeWhole(part, content)
      this.name(part, hash)
      enter(hash)
      await syncFolder(this.folder)
      return hash
    } catch (error) {
      rmSync(part, { force: true })
      throw error
    }
  }

  async makeFolder(): Promise<void> {
    if (await mkdir(this.incoming, { recursive: true, mode: 0o700 })) {
      await syncFolder(dirname(this.folder))
    }
  }

  // Contents that a worker wrote whole into the incoming folder, by their hashes.
  async take(parts: ReadonlyMap<string, string>, enter: () => void): Promise<void> {
    for (const [hash, part] of parts) this.name(part, hash)
    enter()
    await syncFolder(this.folder)
  }

  private name(part: string, hash: string): void {
    const path = join(this.folder, hash)
    if (sizeOf(path) === sizeOf(part)) rmSync(part)
    else renameSync(part, path)
  }

  // Null when there is none.
  async open(hash: string): Promise<FileHandle | null> {
    try {
      return await open(join(this.folder, hash))
    } catch (error) {
      if (isMissing(error)) return null
      throw error
    }
  }

  has(hash: string): boolean {
    return existsSync(join(this.folder, hash))
  }

  remove(hash: string): void {
    rmSync(join(this.folder, hash), { force: true })
  }

  async list(): Promise<string[]> {
    try {
      return (await readdir(this.folder)).filter(name => /^[0-9a-f]{64}$/.test(name))
    } catch (error) {
      if (isMissing(error)) return []
      throw error
    }
  }
}

async function writeWhole(
  path: string,
  content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): Promise<string> {
  const hash = createHash('sha256')
  const file = await open(path, 'wx', 0o600)
  try {
    for await (const chunk of content) {
      hash.update(chunk)
      await file.writeFile(chunk)
    }
    await file.sync()
  } finally {
    await file.close()
  }
  return hash.digest('hex')
}

// In parts, so that other requests are not held up by a large one.
export function* inParts(bytes: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at < bytes.length; at += PART_BYTES) yield bytes.subarray(at, at + PART_BYTES)
}

const PART_BYTES = 1024 * 1024

function sizeOf(path: string): number | undefined {
  return statSync(path, { throwIfNoEntry: false })?.size
}

// Some systems can't sync a folder: the new name is there all the same.
async function syncFolder(path: string): Promise<void> {
  try {
    const folder = await open(path)
    await folder.sync().finally(() => folder.close())
  } catch {}
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT'
}
