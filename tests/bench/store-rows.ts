/*
 * Both rows time a call that a page makes to a running program and hold it against the same work
 * done with bare SQL. `onPage` starts the program in a temporary folder, fills its store, opens it
 * in a browser and lends the row the page and a read-only handle on the database. The row gives
 * `compare` two functions that return milliseconds, one measured inside the page and one in this
 * process. Browser and program are stopped before the folder is removed.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import Database from 'better-sqlite3-multiple-ciphers'
import type { PageBridge } from '../../bridge/page-bridge'
import { startProgram } from '../program'
import { fillStore } from './fill'
import { compare, type Figure, type Row } from './measure'

declare const window: { api: PageBridge }

export const storeRows: Row[] = [
  {
    name: 'items:list of 10,000 items, at the page',
    against: 'reading the same rows with SQL',
    aim: 2,
    measure: () =>
      onPage(10_000, async (page, db) => {
        const read = db.prepare(
          'SELECT * FROM items WHERE deleted_at IS NULL ORDER BY updated_at DESC, id',
        )
        return compare(
          () =>
            page.evaluate(async () => {
              // Pages ask for the list after each change.
              const [item] = await window.api.invoke('items:list')
              // Outside the clock. The random title differs from the last one, so the list that is
              // timed follows a real change.
              await window.api.invoke('items:update', {
                id: item?.id ?? '',
                title: crypto.randomUUID(),
              })
              const start = performance.now()
              await window.api.invoke('items:list')
              return performance.now() - start
            }),
          () => timed(() => read.all()),
        )
      }),
  },
  {
    name: 'a saved edit of a page of 200 KB, from request to answer',
    against: 'bare SQL writing the same body, version and search text',
    aim: 1.5,
    measure: () =>
      onPage(1_000, async (page, db) => {
        const id = db
          .prepare("SELECT id FROM items WHERE type = 'note' LIMIT 1")
          .pluck()
          .get() as string
        const bare = bareEdit(db.name)
        // Shared by both sides: an edit through the page raises it, and the bare edit writes the
        // body of the same number.
        let edit = 0
        return compare(
          () => {
            edit += 1
            return page.evaluate(
              async ({ id, body }) => {
                const start = performance.now()
                await window.api.invoke('items:update', {
                  id,
                  title: 'Страница',
                  body,
                  body_format: 'html',
                })
                return performance.now() - start
              },
              { id, body: bodyOf(edit) },
            )
          },
          () => bare(edit),
          31,
        )
      }),
  },
]

// One paragraph of many changes with each edit.
export function bodyOf(edit: number): string {
  const paragraph = 'Обычный абзац заметки с несколькими словами о том, что было сегодня. '.repeat(
    4,
  )
  // A paragraph is 4 × 125 bytes of UTF-8 and 7 of tags, so 420 of them make about 213 KB. Two
  // edits differ in paragraph 200 alone.
  return Array.from(
    { length: 420 },
    (_, line) => `<p>${line === 200 ? edit : ''}${paragraph}</p>`,
  ).join('')
}

// The same writes, without a program around them, in a file of its own.
function bareEdit(storePath: string): (edit: number) => number {
  const db = new Database(`${storePath}.bare`)
  db.pragma('journal_mode = WAL')
  // With WAL, FULL syncs the log at each commit, so the bare side pays for the disk too.
  db.pragma('synchronous = FULL')
  db.exec(`CREATE TABLE bodies (id INTEGER PRIMARY KEY, body TEXT);
    CREATE TABLE versions (id INTEGER PRIMARY KEY, body TEXT);
    CREATE VIRTUAL TABLE texts USING fts5 (title, body, tokenize = 'unicode61 remove_diacritics 0', prefix = '2 3');`)
  // Row 1 is replaced each time, here and in the two tables below, so they don't grow with the
  // rounds.
  const body = db.prepare('INSERT OR REPLACE INTO bodies VALUES (1, ?)')
  const version = db.prepare('INSERT OR REPLACE INTO versions VALUES (1, ?)')
  const text = db.prepare('INSERT OR REPLACE INTO texts (rowid, title, body) VALUES (1, ?, ?)')
  return edit => {
    const html = bodyOf(edit)
    // A line break for each tag keeps the words of neighbouring paragraphs apart. This is done
    // before the clock starts.
    const words = html.replace(/<[^>]*>/g, '\n')
    return timed(() =>
      db
        .transaction(() => {
          body.run(html)
          version.run(html)
          text.run('Страница', words)
        })
        .immediate(),
    )
  }
}

async function onPage(
  items: number,
  measure: (page: Page, db: Database.Database) => Promise<Figure>,
): Promise<Figure> {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  const program = await startProgram(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    await fillStore(program, items)
    const page = await browser.newPage()
    await program.show(page)
    await page.waitForFunction(() => 'api' in window)
    const db = new Database(join(home, 'zelkora.db'), { readonly: true })
    try {
      // Without `await` the handle would be closed while the measurement still runs.
      return await measure(page, db)
    } finally {
      db.close()
    }
  } finally {
    await browser.close()
    await program.kill()
    rmSync(home, { recursive: true, force: true })
  }
}

/**
 * For synchronous work only: a promise would be timed up to its return, not to its end.
 */
function timed(work: () => unknown): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
