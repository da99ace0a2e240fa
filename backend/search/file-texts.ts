import type { EventName } from '../../shared/channels/index'
import {
  fileExtensionOf,
  isSpreadsheetFile,
  TEXT_FILE_EXTENSIONS,
} from '../../shared/code/languages'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import type { EventQueue } from '../events'
import { type ContentNeeds, requireCopy } from '../files/hand-out'
import { readTextOf, type TextKind } from '../files/office'
import type { FileRow } from '../files/records'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'
import { textOfHtml } from '../texts/body-text'
import { enterFileWords } from './bring-words'
import { hasItemsToRenew, renewWords } from './renew-words'

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
const FIRST_PAGES_MS = 5000
// Files come in bursts, and what the user does at the same time goes first.
const DELAY_MS = 500
// Of a longer text the rest is not searched.
const MAX_CHARS = 2 * 1024 * 1024
// What is written at once, and what a page shows of a text.
const PART_CHARS = 256 * 1024

// Has the search know what lies in attached files, as long as the store is open.
export class FileTexts implements StoreFollower {
  private reading: Reading | null = null
  private firstLook: NodeJS.Timeout | undefined
  private rounds: NodeJS.Timeout | undefined

  constructor(
    private readonly context: ContentNeeds,
    events: EventQueue,
  ) {
    events.listen(name => {
      if (name === ('files:changed' satisfies EventName)) this.reading?.wake()
    })
  }

  storeOpened(): void {
    this.reading = new Reading(this.context)
    const wake = () => this.reading?.wake()
    // What the last run left, and what came to an open page with moved text. Not while the first
    // pages open.
    const isUrgent = hasItemsToRenew(this.context.store)
    this.firstLook = setTimeout(wake, isUrgent ? FIRST_PAGES_MS : MINUTE_MS).unref()
    this.rounds = setInterval(wake, HOUR_MS).unref()
  }

  // What was begun is about files and pages of the store before.
  storeReplaced(): void {
    this.reading?.close()
    this.reading = new Reading(this.context)
    this.reading.wake()
  }

  storeCloses(): void {
    clearTimeout(this.firstLook)
    clearInterval(this.rounds)
    this.reading?.close()
    this.reading = null
  }
}

// Reads them one after the other.
class Reading {
  private timer: NodeJS.Timeout | undefined
  private isReading = false
  private isClosed = false

  constructor(private readonly context: ContentNeeds) {}

  // Files may have changed.
  wake(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      if (this.isReading) return
      this.isReading = true
      this.readAll()
        .catch(error => {
          if (!this.isClosed) this.context.log.error('file texts', error)
        })
        .finally(() => {
          this.isReading = false
        })
    }, DELAY_MS).unref()
  }

  close(): void {
    this.isClosed = true
    clearTimeout(this.timer)
  }

  private async readAll(): Promise<void> {
    const { store } = this.context
    await renewWords(store, () => this.isClosed)
    for (;;) {
      if (this.isClosed) return
      enterNames(store)
      const file = unreadFile(store)
      if (!file) return
      const text = await this.read(file)
      // The first part comes last: with it the file counts as read.
      for (let part = Math.floor(text.length / PART_CHARS); part >= 0; part--) {
        // Between them the user's own requests have their turn.
        await new Promise(resolve => setImmediate(resolve))
        if (this.isClosed) return
        enterPart(store, file, part, text.slice(part * PART_CHARS, (part + 1) * PART_CHARS))
      }
    }
  }

  // Empty for what has no text, and for what is damaged, too large or has a password.
  private async read(file: FileRow): Promise<string> {
    const kind = textKindOf(file)
    if (!kind) return ''
    try {
      const text = await readTextOf(this.context, file, kind, MAX_CHARS)
      return /^html?$/.test(fileExtensionOf(file.name)) ? textOfHtml(text) : text
    } catch (error) {
      if (!(error instanceof UserError)) this.context.log.error('file texts', error)
      return ''
    }
  }
}

// As the search knows it.
export function readFileText(context: Basis, fileId: string): { text: string; truncated: boolean } {
  requireCopy(context, fileId)
  const parts = context.store.all<{ text: string }>(
    'SELECT text FROM file_texts WHERE file_id = ? ORDER BY part LIMIT 2',
    fileId,
  )
  return { text: parts[0]?.text ?? '', truncated: parts.length > 1 }
}

function textKindOf({ name, mime }: FileRow): TextKind | null {
  const extension = fileExtensionOf(name)
  if (extension === 'pdf' || extension === 'docx') return extension
  if (TEXT_FILE_EXTENSIONS.has(extension) || mime.startsWith('text/')) return 'plain'
  return isSpreadsheetFile(name) ? 'sheets' : null
}

// Files are found by their names at once.
function enterNames(store: Store): void {
  const isOpen = 'items.locked = 0'
  store.write(() => {
    const files = store.all<FileRow>(
      `SELECT * FROM files WHERE id NOT IN (SELECT file_id FROM file_texts) AND (
         EXISTS (SELECT 1 FROM items WHERE id = files.item_id AND ${isOpen})
         OR EXISTS (SELECT 1 FROM file_refs JOIN items ON items.id = file_refs.item_id
           WHERE file_id = files.id AND version_id IS NULL AND ${isOpen})
       ) LIMIT 1000`,
    )
    for (const file of files) insertPart(store, { ...file, hash: null }, 0, '')
  })
}

// The newest first: it is what the user has just attached. The content of one from another device can come
// later.
function unreadFile(store: Store): FileRow | undefined {
  return store.get<FileRow>(
    `SELECT files.* FROM files JOIN file_texts ON file_id = files.id AND part = 0
     WHERE files.hash IN (SELECT hash FROM blobs) AND file_texts.hash IS NOT files.hash
     ORDER BY files.row DESC LIMIT 1`,
  )
}

function enterPart(store: Store, { id, name, hash }: FileRow, part: number, text: string): void {
  store.write(() => {
    // Meanwhile the file can be gone, or its page has got a lock.
    if (!store.get('SELECT 1 FROM file_texts WHERE file_id = ? AND part = 0', id)) {
      store.run('DELETE FROM file_texts WHERE file_id = ?', id)
      return
    }
    store.run('DELETE FROM file_texts WHERE file_id = ? AND part = ?', id, part)
    insertPart(store, { id, name, hash }, part, text)
  })
}

function insertPart(
  store: Store,
  { id, name, hash }: Pick<FileRow, 'id' | 'name' | 'hash'>,
  part: number,
  text: string,
): void {
  const entered = store.get<{ row: number }>(
    'INSERT INTO file_texts (file_id, part, hash, text) VALUES (?, ?, ?, ?) RETURNING row',
    ...[id, part, hash, text],
  )
  if (entered) enterFileWords(store, entered.row, name, text)
}
