// The place that all devices reach. Names are parts joined by "/".
export interface SyncStorage {
  // The files directly in a folder, with their length; none when it isn't there.
  list(folder: string): Promise<StoredFile[]>
  // null: there is no such file.
  read(path: string): Promise<Uint8Array | null>
  // Whole or not at all.
  write(path: string, content: Uint8Array): Promise<void>
  // False: there was one, and it stays.
  writeIfAbsent(path: string, content: Uint8Array): Promise<boolean>
  remove(path: string): Promise<void>
}

export interface StoredFile {
  name: string
  length: number
}
