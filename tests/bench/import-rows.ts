/*
 * Measures an import of 10,000 Markdown notes in two ways: its whole duration against a plain
 * conversion and SQL write of the same files, and the delay of edits saved while it runs. Both
 * rows go through withNotes, which writes the notes, starts a program and clears up afterwards.
 * importFolder then takes the program through picking, scanning and running, in that order,
 * passing the token of one step to the next.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { canonicalizeNoteDocForPersist, markdownToDoc } from '../../shared/editor'
import { type Program, startProgram } from '../program'
import type { Row } from './measure'

const NOTES = 10_000
const FOLDERS = 50

export const importRows: Row[] = [
  {
    name: 'importing 10,000 Markdown notes',
    against: 'converting them and writing the same bodies, versions and search texts with bare SQL',
    aim: 2,
    measure: () =>
      withNotes(async (program, folder, home) => {
        const oursMs = await timed(() => importFolder(program))
        const bareMs = await timed(() => importBare(folder, join(home, 'bare.db')))
        return { oursMs, bareMs }
      }),
  },
  {
    name: 'a saved edit while they are imported (19 of 20 are quicker)',
    against: 'what nobody feels',
    aim: 1,
    measure: () =>
      withNotes(async program => {
        const [project] = await program.invoke('projects:list')
        const { id } = await program.invoke('items:create', {
          type: 'note',
          title: 'Черновик',
          project_id: project?.id ?? '',
        })
        let isRunning = true
        // The flag is cleared on success and on failure alike, so the loop below ends in either
        // case.
        const run = importFolder(program).finally(() => {
          isRunning = false
        })
        const times: number[] = []
        for (let edit = 0; isRunning; edit++) {
          const body = `<p>${edit}</p>`
          times.push(await timed(() => program.invoke('items:update', { id, body })))
          await new Promise(resolve => setTimeout(resolve, 20))
        }
        await run
        times.sort((a, b) => a - b)
        // Of 100 sorted times this takes the one at index 95, so 95 edits were at least as quick;
        // a fixed 100 ms stands in place of a measured counterpart.
        return { oursMs: times[Math.floor(times.length * 0.95)] ?? 0, bareMs: 100 }
      }),
  },
]

async function importFolder({ invoke }: Program): Promise<void> {
  const picked = await invoke('import:pick-folder')
  const { runToken } = await invoke('import:scan', { token: picked?.token ?? '' })
  const { pages } = await invoke('import:run', { runToken, projectName: 'Заметки' })
  // An import that leaves notes out would look fast, so a wrong count ends the measurement.
  if (pages !== NOTES) throw new Error(`Only ${pages} notes came`)
}

function importBare(folder: string, path: string): void {
  const db = new Database(path)
  db.pragma('journal_mode = WAL')
  // In WAL mode FULL syncs the log at each commit, so the bare side waits for the disk too.
  db.pragma('synchronous = FULL')
  db.exec(`CREATE TABLE bodies (id INTEGER PRIMARY KEY, title TEXT, body TEXT);
    CREATE TABLE versions (id INTEGER PRIMARY KEY, title TEXT);
    CREATE VIRTUAL TABLE texts USING fts5 (title, body, tokenize = 'unicode61 remove_diacritics 0',
      prefix = '2 3', content = '', contentless_delete = 1);`)
  const body = db.prepare('INSERT INTO bodies VALUES (?, ?, ?)')
  const version = db.prepare('INSERT INTO versions VALUES (?, ?)')
  const text = db.prepare('INSERT INTO texts (rowid, title, body) VALUES (?, ?, ?)')
  const files = readdirSync(folder).flatMap(name =>
    readdirSync(join(folder, name)).map(file => join(folder, name, file)),
  )
  for (let start = 0; start < files.length; start += 100) {
    db.transaction(() => {
      for (const [offset, file] of files.slice(start, start + 100).entries()) {
        const html = canonicalizeNoteDocForPersist(markdownToDoc(readFileSync(file, 'utf8')))
        // Ids start at 1 and go on across batches: offset 5 in the batch from 200 gets 206, the
        // same in all three tables.
        const id = start + offset + 1
        body.run(id, file, html)
        version.run(id, file)
        // Tags turn into line breaks, not into nothing, so that words of neighbouring paragraphs
        // don't merge into one.
        text.run(id, file, html.replace(/<[^>]*>/g, '\n'))
      }
    }).immediate()
  }
  db.close()
}

async function withNotes<T>(
  measure: (program: Program, folder: string, home: string) => Promise<T>,
): Promise<T> {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  const folder = join(home, 'notes')
  for (let number = 0; number < NOTES; number++) {
    const place = join(folder, `Папка ${number % FOLDERS}`)
    // The first 50 numbers meet each remainder once, so all folders exist before a later note
    // needs them.
    if (number < FOLDERS) mkdirSync(place, { recursive: true })
    writeFileSync(join(place, `Заметка ${number}.md`), noteOf(number))
  }
  process.env.ZELKORA_TEST_FILES = folder
  const program = await startProgram(home)
  try {
    return await measure(program, folder, home)
  } finally {
    await program.kill()
    rmSync(home, { recursive: true, force: true })
    // The rows of a run share one process, so the folder must not stay set for the next one.
    delete process.env.ZELKORA_TEST_FILES
  }
}

// Some two kilobytes, as notes have them.
function noteOf(number: number): string {
  const line = `Обычный абзац заметки ${number} с **важным** словом о том, что было сегодня. `
  // The remainder keeps the links within existing notes: note 2000 points to 4000 and 6000.
  const links = `См. [[Заметка ${(number * 7) % NOTES}]] и [[Заметка ${(number * 13) % NOTES}|эту]].`
  const tasks = Array.from({ length: 5 }, (_, task) => `- [${task % 2 ? 'x' : ' '}] дело ${task}`)
  const parts = ['# Раздел', line.repeat(5), tasks.join('\n'), line.repeat(5), links]
  return `---\ntags: [дом, год${number % 20}]\n---\n\n${parts.join('\n\n')}\n`
}

async function timed(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
