/*
 * Runs drags against a test backend whose window starts no real drag: it notes the offered path
 * and answers with the outcome a test has set. The tests then look on disk for the file's name and
 * content, or for its absence. Outcome and paths are shared by all tests and reset after each one.
 */
import { existsSync, readFileSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { afterAll, afterEach, expect, it } from 'vitest'
import { serializeExcalidrawDiagramBody } from '../../shared/pages/diagram-body'
import type { DragOutcome } from '../ports'
import { startTestBackend } from '../testing'

/**
 * Set it before the drag: the window reads it when dragOut is called.
 */
let outcome: DragOutcome = 'begun'
const offered: string[] = []
const app = startTestBackend({
  window: {
    async dragOut(path) {
      offered.push(path)
      return outcome
    },
  },
})
afterAll(() => app.close())
afterEach(() => {
  outcome = 'begun'
  offered.length = 0
})

type Fields = Partial<Parameters<typeof create>[0]>
function create(fields: {
  title: string
  body: string
  body_format?: 'text'
  type?: 'note' | 'diagram'
}): string {
  const item = { type: 'note' as const, project_id: app.projectId, ...fields }
  // Without the date, the body stays as the test gave it and can be compared word for word.
  return app.invoke('items:create', { ...item, prepend_note_date: false }).id
}
const dragOut = (itemId: string) => app.invoke('files:drag-out', { kind: 'item', itemId })

const scene = { type: 'excalidraw' as const, elements: [{ id: 'a' }], appState: {}, files: {} }

it.each([
  [
    'a text page by its language',
    { body_format: 'text', title: 'Запрос', body: 'SELECT 1;' },
    'Запрос.sql',
    'SELECT 1;',
  ],
  [
    'a text page with a name of its own',
    { body_format: 'text', title: 'a/b: Config.YAML', body: 'a' },
    'a-b- Config.YAML',
    'a',
  ],
  [
    'a page whose name is longer than a file may be called',
    { body_format: 'text', title: `${'字'.repeat(99)}.yaml`, body: 'a' },
    `${'字'.repeat(65)}.yaml`,
    'a',
  ],
  [
    'a diagram',
    { type: 'diagram', title: '..', body: serializeExcalidrawDiagramBody(scene) },
    'без-имени.excalidraw',
    JSON.stringify(scene, null, 2),
  ],
] satisfies [string, Fields, string, string][])(
  'drags out %s',
  async (_, fields, name, content) => {
    await expect(dragOut(create(fields))).resolves.toEqual({ ok: true })
    // In the long name, 65 characters of three bytes each take 195 bytes in UTF-8, and ".yaml"
    // makes it 200; all 99 would have made 302.
    expect(basename(offered[0] ?? '')).toBe(name)
    // The content is written only after the window has answered, so it can be read once dragOut
    // has resolved.
    expect(readFileSync(offered[0] ?? '', 'utf8')).toBe(content)
  },
)

it('drags out an attached file', async () => {
  const itemId = create({ title: 'Страница', body: '' })
  const file = { itemId, name: 'смета: 1.pdf', mime: '', bytes: Buffer.from('Стол') }
  const { id: fileId } = await app.invoke('files:attach', file)
  expect(await app.invoke('files:drag-out', { kind: 'file', fileId })).toEqual({ ok: true })
  expect(basename(offered[0] ?? '')).toBe('смета- 1.pdf')
  expect(readFileSync(offered[0] ?? '', 'utf8')).toBe('Стол')
})

it('drags out a document as one file with its pictures, which runs nothing', async () => {
  const id = create({ title: 'План <1>', body: '' })
  const bytes = Uint8Array.of(0x89, 0x50, 0x4e, 0x47)
  const { url } = await app.invoke('attachments:save', { itemId: id, mime: 'image/png', bytes })
  // The address stands here twice, as a picture's source and as plain text. Only the first may
  // become a data URL.
  const body = `<p onclick="a()">Текст</p><script>a()</script><img src="${url}" alt="b"><p>${url}</p>`
  // The page must exist before a picture can be saved to it, so the body with the address follows
  // as an update.
  app.invoke('items:update', { id, body })
  await dragOut(id)
  expect(basename(offered[0] ?? '')).toBe('План -1-.html')
  const html = readFileSync(offered[0] ?? '', 'utf8')
  expect(html).toContain('<title>План &lt;1&gt;</title>')
  expect(html).toContain(
    `<p>Текст</p><img src="data:image/png;base64,iVBORw==" alt="b"><p>${url}</p>`,
  )
})

it('writes nothing when no drag came about, and tells why none can', async () => {
  const id = create({ title: 'Страница', body: '' })
  outcome = 'released'
  await expect(dragOut(id)).resolves.toEqual({ ok: false, reason: 'hidden' })
  // Not just the file is missing but also the folder it would have lain in.
  expect(existsSync(dirname(offered[0] ?? ''))).toBe(false)
  outcome = 'unable'
  await expect(dragOut(id)).resolves.toMatchObject({ reason: 'error', message: /сохраните копию/ })
  // The outcome is still "unable", so the message about the lock also shows that the lock is
  // checked before a drag is tried.
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', id)
  await expect(dragOut(id)).resolves.toMatchObject({ reason: 'error', message: /заблокирована/ })
})
