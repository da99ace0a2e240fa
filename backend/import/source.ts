import type { ImportSource } from '../../shared/channels/import'
import type { ItemTarget } from '../../shared/editor'
import type { Item, ItemType } from '../../shared/records'
import type { SchedulePatch } from '../../shared/schedule/schedule'
import type { Locale } from '../../shared/settings/record'
import { collator } from '../../shared/text/collator'
import type { Incoming } from '../blobs/blob-files'

// What importers read out of a source, and hand over to whoever writes it into the store. They
// run beside the main thread and know no store.

const names = collator('ru', { numeric: true })

// The order of the preview, and later of the pages.
export function byName(a: { name: string }, b: { name: string }): number {
  return names.compare(a.name, b.name)
}

export interface ChosenSource {
  kind: ImportSource
  path: string
  locale: Locale
}

export interface Source extends ChosenSource {
  // Takes the contents of pictures and files.
  incoming: Incoming
}

export interface FoundFolder {
  path: string
  parent: string | null
  name: string
}

export interface FoundEntry {
  // Names it inside its source.
  path: string
  // What a later import knows it by, if that isn't its path.
  id?: string | undefined
  folder: string | null
  name: string
  kind: 'page' | 'text' | 'diagram' | 'asset' | 'skip'
  reason?: string
}

export const idOf = ({ id, path }: FoundEntry) => id ?? path

// Of a note that has no file of its own.
export function noteId(title: string, createdAt = ''): string {
  return `${title}\n${createdAt}`
}

// Of a page of Notion, or a file beside it, from the id in its name on: what stands before can change.
export function notionId(path: string): string | undefined {
  return / [0-9a-f]{32}(?!.* [0-9a-f]{32}).*$/i.exec(path)?.[0]
}

export interface Contents {
  name: string
  // Outer ones first.
  folders: FoundFolder[]
  entries: FoundEntry[]
}

// A place on the board.
export type CardFields = Pick<Item, 'status' | 'priority'>

export interface ReadJob {
  // The entries to read.
  wanted: ReadonlySet<string>
  // The items that entries become, also of those that are there already.
  items: ReadonlyMap<string, ItemTarget>
  // The ids of columns and priorities by their names.
  board: { [Field in keyof CardFields]: ReadonlyMap<unknown, string> }
}

export interface ReadFile {
  id: string
  name: string
  mime: string
  size: number
  hash: string
}

export interface ReadItem {
  path: string
  type: Exclude<ItemType, 'task'>
  title: string
  body: string
  isText: boolean
  tags: string[]
  createdAt?: string | undefined
  updatedAt?: string | undefined
  schedule?: SchedulePatch | undefined
  card?: CardFields | undefined
  files: ReadFile[]
  // By hash, what wasn't handed over with an earlier item.
  parts: Map<string, string>
  // The entries whose contents came with it.
  assets: string[]
  // Other items that it links to.
  links: string[]
  warnings: string[]
}

export type ReadEntry = ReadItem | { path: string; skipped: string }

export interface SourceReader {
  list(): Promise<Contents>
  read(job: ReadJob): AsyncGenerator<ReadEntry>
  close(): void
}
