/*
 * Tests the demo workspace through the backend's channels: seeding it, seeding it again, counting
 * it and removing it. The first tests compare stored bodies with what the editor would write and
 * look for untranslated text. The last group changes something between seeding and removal, and
 * expects a project to stay only if its content was worked on.
 */
import { JSDOM } from 'jsdom'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { NoteReader } from '../../shared/editor'
import { collectItemLinkRefs } from '../../shared/items/links'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

/**
 * The project that the backend starts with has no origin, so it isn't counted here.
 */
const demoProjects = () => app.invoke('projects:list').filter(project => project.origin)
const itemWithBody = ({ id }: { id: string }) => app.invoke('items:get', { id })
const itemsOf = (projectId: string) => app.invoke('items:list', { projectId })

it.each([
  ['ru', 'Как смотреть этот пример'],
  ['en', 'How to look around this example'],
] as const)(
  'holds ten projects whose texts are stored as the editor writes them: %s',
  async (uiLocale, first) => {
    // The language has to be set before seeding, because the texts are written into the store at
    // that moment.
    await app.invoke('settings:save', { uiLocale })
    const { openItemId } = app.invoke('demo:seed')
    expect(app.invoke('items:get', { id: openItemId })?.title).toBe(first)
    expect(demoProjects()).toHaveLength(10)

    const reader = new NoteReader(new JSDOM('').window.document)
    for (const { id } of demoProjects().flatMap(project => itemsOf(project.id))) {
      const item = app.invoke('items:get', { id })
      const body = item?.body ?? ''
      if (item?.type === 'diagram') {
        expect(parseDiagramItemBody(body)).toMatchObject({ kind: 'excalidraw' })
      } else if (item?.body_format === 'html') {
        // Reading a page and writing it again must give the same string, or the editor would alter
        // a page that nobody changed. The title is passed along to name the page that fails.
        expect(reader.canonicalizeNoteHtmlForPersist(body), item.title).toBe(body)
        // The links stored with the item must be as many as the ids found in its body.
        expect(item.links, item.title).toHaveLength(
          collectItemLinkRefs('note', 'html', body).ids.length,
        )
      }
    }
    expect(app.invoke('demo:stats')).toMatchObject({ projects: 10, keptProjects: [] })
  },
)

it('says everything in English', async () => {
  await app.invoke('settings:save', { uiLocale: 'en' })
  app.invoke('demo:seed')
  const projects = demoProjects()
  const folders = projects.map(({ id }) => app.invoke('item-folders:list', { project_id: id }))
  const items = projects.flatMap(({ id }) => itemsOf(id))
  for (const part of [...projects, ...folders, ...items.map(itemWithBody)]) {
    // The whole record is searched as JSON, so names, labels and bodies are covered at once. The
    // letter ё lies outside the range а-я and has to be named separately.
    expect(JSON.stringify(part)).not.toMatch(/[а-яё]/i)
  }
})

it('adds only what is missing, also after a removal', () => {
  app.invoke('demo:seed')
  const before = app.invoke('items:list').length
  app.invoke('demo:seed')
  expect(app.invoke('items:list')).toHaveLength(before)
  // One project goes as a whole. If the second seeding doubled the others or left this one out,
  // the count would differ from before.
  app.invoke('projects:delete', { id: 'infra' })
  app.invoke('demo:seed')
  expect(app.invoke('items:list')).toHaveLength(before)
  expect(demoProjects().every(project => project.origin === 'demo')).toBe(true)
})

describe('a project in which the user worked stays', () => {
  // These are functions because the table of cases is built before any seeding. The ids are looked
  // up when a case runs its change.
  const item = () => itemsOf('homelab')[0]?.id ?? ''
  const folder = () => app.invoke('item-folders:list', { project_id: 'homelab' })[0]?.id ?? ''
  // Each case has a name, a change and whether the project must stay. Editing, deleting, renaming,
  // attaching and keeping a version count as work; reading, the columns of the space and the order
  // of projects don't.
  it.each<[string, () => unknown, boolean]>([
    ['an edited page', () => app.invoke('items:update', { id: item(), title: 'Моё' }), true],
    ['a deleted page', () => app.invoke('items:delete', { id: item() }), true],
    [
      'a renamed folder',
      () => app.invoke('item-folders:update', { project_id: 'homelab', id: folder(), name: 'Моя' }),
      true,
    ],
    [
      'a page with a file',
      () =>
        app.invoke('files:attach', {
          itemId: item(),
          name: 'a.txt',
          mime: 'text/plain',
          bytes: Buffer.from('a'),
        }),
      true,
    ],
    [
      'a page with a kept version',
      () => app.invoke('versions:create', { itemId: item(), label: 'Моя' }),
      true,
    ],
    ['a page that was only read', () => app.invoke('items:get', { id: item() }), false],
    [
      'a column taken from the boards of the space',
      () =>
        app.invoke('settings:save', {
          kanbanBySpace: {
            __default__: {
              columns: [
                { id: 'next', label: 'Дальше', color: '#3b82f6' },
                { id: 'done', label: 'Сделано', color: '#22c55e' },
              ],
            },
          },
        }),
      false,
    ],
    [
      'another order of the projects',
      () =>
        app.invoke('projects:reorder', {
          updates: [{ folder_id: null, project_ids: ['homelab', 'infra'] }],
        }),
      false,
    ],
  ])('%s', async (_name, change, stays) => {
    app.invoke('demo:seed')
    await change()
    // The counts are taken before the removal, since they are what its answer is compared with.
    const { projects, items, keptProjects } = app.invoke('demo:stats')
    expect(keptProjects).toEqual(stays ? ['Домашний сервер'] : [])
    const removed = app.invoke('demo:remove')
    expect(removed).toMatchObject({ trashedItems: items, failed: [] })
    expect(removed.removedIds).toHaveLength(projects)
    // A kept project remains listed as a demo project, and it is the only one; without a change
    // that counts, none is left.
    expect(demoProjects().map(project => project.id)).toEqual(stays ? ['homelab'] : [])
    // The removal must not touch the project that was there before the demo.
    expect(app.invoke('projects:list').map(project => project.id)).toContain(app.projectId)
  })
})
