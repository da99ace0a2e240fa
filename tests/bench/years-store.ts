import { cpSync, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { appendMessage } from '../../backend/assistant/chat/history'
import { openHome } from '../../backend/home'
import { createItemFolder } from '../../backend/item-folders/store'
import { insertItem } from '../../backend/items/write'
import { openStore } from '../../backend/store/open'
import { writer } from './library'

// A store as years leave it: 40 projects with folders, in each as many pages, some of them tasks,
// and a conversation for every tenth page. Made once and kept: of the larger one that takes minutes.

const PROJECTS = 40
const FOLDERS = 10
const TEXT_CHARS = 1500

// Part of its name: one that was made otherwise isn't used.
const EDITION = 1
const KEPT = join(process.cwd(), 'node_modules/.cache/bench')

// The caller removes what it gets.
export function copyOfYears(pages: number): string {
  const kept = join(KEPT, `years-${EDITION}-${pages}`)
  if (!existsSync(kept)) {
    mkdirSync(KEPT, { recursive: true })
    const part = mkdtempSync(`${kept}.part-`)
    try {
      write(openHome(part).database, pages)
      renameSync(part, kept)
    } finally {
      rmSync(part, { recursive: true, force: true })
    }
  }
  const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  cpSync(kept, home, { recursive: true })
  return home
}

function write(path: string, pages: number): void {
  const store = openStore(path)
  const words = writer()
  // Each was changed at another time.
  let time = Date.parse('2016-01-01')
  const step = Math.floor((Date.parse('2026-01-01') - time) / pages)
  const now = () => {
    time += step
    return new Date(time)
  }
  const pagesPerProject = pages / PROJECTS
  for (let project = 0; project < PROJECTS; project++) {
    store.write(() => {
      const project_id = `p${project}`
      store.run(
        `INSERT INTO projects (id, name, status, color, sort_order, created_at, updated_at)
         VALUES (?, ?, 'active', '#0a6170', ?, :now, :now)`,
        ...[project_id, `Проект ${project}`, project],
        { now: now().toISOString() },
      )
      const folders = Array.from({ length: FOLDERS }, (_, number) =>
        createItemFolder(store, project_id, `Папка ${number}`, null),
      )
      for (let number = 0; number < pagesPerProject; number++) {
        const isTask = number % 6 === 0
        const { id } = insertItem(
          { store, now },
          {
            type: isTask ? 'task' : 'note',
            title: `${words(30)}${number}`,
            project_id,
            status: 'todo',
            priority: 'medium',
            body: `<h2>${words(20)}</h2><p>${words(TEXT_CHARS)}</p>`,
            sidebar_folder_id: number % 2 === 0 ? null : folders[number % FOLDERS]!.id,
          },
        )
        if (number % 10 === 0) {
          const timestamp = now().toISOString()
          appendMessage(store, project_id, { role: 'user', content: words(60), timestamp })
          appendMessage(store, project_id, {
            ...{ role: 'assistant', content: words(TEXT_CHARS), timestamp },
            sources: [id],
          })
        }
      }
    })
  }
  store.close()
}
