// As much is read of a file whose length nobody has told. Only segments with a very long page are
// longer.
export const FILE_BYTES = 8 * 1024 * 1024
// Of what holds a few keys or an id.
export const SHORT_BYTES = 64 * 1024
// Of a server's listing: a hundred thousand files.
export const LISTING_BYTES = 64 * 1024 * 1024

// The place that all devices reach. Names are parts joined by "/".
export interface SyncStorage {
  // The files directly in a folder, with their length; none when it isn't there.
  list(folder: string): Promise<StoredFile[]>
  // null: there is no such file. One that is longer than it can be reads as empty: it is damaged.
  read(path: string, mostBytes?: number): Promise<Uint8Array | null>
  // Whole or not at all.
  write(path: string, content: Uint8Array): Promise<void>
  // False: there was another one, and it stays. The same content counts as written, since a request
  // can arrive twice.
  writeIfAbsent(path: string, content: Uint8Array): Promise<boolean>
  remove(path: string): Promise<void>
  // Only for a folder: whether its disk seems to be there. If so, a missing folder was deleted.
  isThere?(): Promise<boolean>
  // Nothing of the way there stays in memory.
  close?(): void
  // Absent: it can only be asked at intervals.
  watch?(onChange: () => void): FolderWatch
}

export interface StoredFile {
  name: string
  length: number
}

export interface FolderWatch {
  // Not all of it can be watched at present: what changes there shows only when it is looked for.
  isDegraded(): boolean
  stop(): void
}

// A storage behind a server.
export interface NetworkStorage extends SyncStorage {
  close(): void
  // False: the server refused, since there is one. Not every server looks.
  create(path: string, content: Uint8Array): Promise<boolean>
}

export async function createOnce(
  storage: Pick<NetworkStorage, 'create' | 'read'>,
  path: string,
  content: Uint8Array,
): Promise<boolean> {
  const there = await storage.read(path)
  if (!there && (await storage.create(path, content))) return true
  return isSame(there ?? (await storage.read(path)), content)
}

export function isSame(found: Uint8Array | null, content: Uint8Array): boolean {
  return found !== null && Buffer.compare(found, content) === 0
}

// A subfolder as users type it: "/a//b/" is "a/b".
export function cleanPath(typed = ''): string {
  const parts = typed.split('/').map(part => part.trim())
  return parts.filter(part => !['', '.', '..'].includes(part)).join('/')
}
