import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ImportReport, ImportScan } from '../../shared/channels/import'
import type { Item } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-import-'))
  app = startTestBackend()
})
afterEach(() => {
  app.close()
  rmSync(folder, { recursive: true, force: true })
})

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

function write(files: Record<string, string | Uint8Array>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), content)
  }
}

function scan(path = folder): Promise<ImportScan> {
  const token = app.backend.request('files:grant-read-path', { path }, { id: 'x', page: 'main' }, true)
  return Promise.resolve(app.invoke('import:scan', { token: token as string }))
}

async function bringIn(path = folder): Promise<ImportReport> {
  const { runToken } = await scan(path)
  return app.invoke('import:run', { runToken, projectName: 'Заметки' })
}

function pages(projectId: string): Map<string, Item> {
  const items = app.invoke('items:list', { projectId })
  return new Map(items.map(({ id, title }) => [title, app.invoke('items:get', { id }) as Item]))
}

it('dumps', async () => {
  write({
    'Дом/Ремонт.md': `---\ntitle: Ремонт\ntags: [дом, деньги]\ncreated: 2024-05-01T10:00:00Z\nmood: ok\n---\n\n# План\n\n- [ ] купить [[Краска|краску]]\n- [x] замерить\n\n![[план.png]] и [смета](files/смета.pdf), [список](../Список.txt)\n\n<img src="../план.png" width="200">`,
    'Дом/files/смета.pdf': '%PDF',
    'Краска.md': 'Белая. См. [ремонт](Дом/Ремонт.md)',
    'план.png': PNG,
    'Список.txt': 'раз\nдва',
    'схема.excalidraw': '{"type":"excalidraw","elements":[]}',
    'одинокий.bin': 'x',
    'битый.md': Buffer.from([0xcf, 0xf0, 0xe8]),
    '.obsidian/app.json': '{}',
  })
  symlinkSync('/etc', join(folder, 'etc'))
  const seen = await scan()
  console.log(JSON.stringify(seen, null, 1))
  const report = await bringIn()
  console.log(report)
  for (const [title, item] of pages(report.projectId)) console.log(title, item)
  const again = await scan()
  console.log(again.counts, again.totalToImport, again.resumeProjectName)
})
