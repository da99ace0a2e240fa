// @vitest-environment jsdom
import { beforeEach, describe, expect, it } from 'vitest'
import type { AttachedFile, ContainerSource } from '../../shared/channels/files'
import type { Project } from '../../shared/records'
import { usePickerStore, useProjectsStore } from '../projects'
import { connectWorkspacePorts, useConfirmStore } from '../shell'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { attachmentActions, attachmentClickAction, extractAvailability } from './attachment-actions'
import { routeDroppedFiles } from './drops/drop-batch'
import { placeDropCard } from './drops/drop-card'
import { ensureMirrorFolders } from './drops/drop-folders'
import { dedupeTitle } from './drops/drop-summary'
import { createZoneHysteresis } from './drops/os-drop-zone'
import { dropOnTextPage, replaceWithSnapshot, useReplacementStore } from './drops/text-page-drop'
import { filesBesideText } from './files-beside-text'
import { resolveOperationTransferKinds, useLargeFileChoiceStore } from './large-files'
import { ingestPickedFile } from './open-file-import'

const MIB = 1024 * 1024
const GIB = 1024 * MIB
const file = (fields: Partial<AttachedFile>): AttachedFile => ({
  id: 'a',
  item_id: 'n',
  kind: 'copy',
  name: 'план.pdf',
  size: 10,
  ...fields,
})
const link = (fields: Partial<AttachedFile> = {}) =>
  file({ kind: 'link', link_status: 'ok', ...fields })
const folder = { mime: 'inode/directory' }

let page: ReturnType<typeof connectPage>
beforeEach(() => {
  page = connectPage(() => ({}))
})

describe('what can be done with a file', () => {
  it.each([
    ['a copy', file({}), ['open', 'export', 'delete'], 'open-in-app'],
    ['a link', link(), ['open', 'relink', 'import-copy', 'delete'], 'open-in-app'],
    [
      'a large link',
      link({ size: 1, local_size: GIB + 1 }),
      ['open', 'relink', 'delete'],
      'open-in-app',
    ],
    [
      'a broken link',
      link({ link_status: 'missing' }),
      ['relink', 'import-copy', 'delete'],
      'menu',
    ],
    ['a folder', link(folder), ['open-folder', 'relink', 'delete'], 'open-folder'],
    ['a lost folder', link({ ...folder, link_status: 'unbound' }), ['relink', 'delete'], 'menu'],
  ])('%s', (_name, given, menu, click) => {
    expect(attachmentActions({ file: given, owner: {} })).toEqual({ primary: null, menu })
    expect(attachmentClickAction({ file: given, owner: {} })).toBe(click)
    const owner = { locked: true }
    expect(attachmentActions({ file: given, owner })).toEqual({ primary: null, menu: [] })
  })

  it('looks inside texts by a button, and inside long ones by the menu', () => {
    const text = (size: number, local_size?: number) =>
      file({ name: 'a.log', size, ...(local_size !== undefined && { local_size }) })
    expect(attachmentActions({ file: text(1), owner: {} }).primary).toBe('find-in-file')
    const states = [text(5 * MIB), text(5 * MIB + 1), text(6 * MIB, 1)].map(
      given => extractAvailability(given, {}).state,
    )
    expect(states).toEqual(['hidden', 'enabled', 'hidden'])
  })
})

it('lists below a text only the files that it does not show', () => {
  const picture = file({ id: 'p', hash: 'ab', mime: 'image/png' })
  const files = [file({ id: 'chip' }), picture, link({ id: 'link' }), file({ id: 'x', hash: 'cd' })]
  // Its chip came with copied text, and was taken out again.
  files.push(file({ id: 'foreign', item_id: 'other' }))
  const below = (body: string) => filesBesideText(files, 'n', body).map(({ id }) => id)
  expect(below('')).toEqual(['chip', 'p', 'link', 'x'])
  expect(
    below(`<div data-file-id="chip"></div><img src="zelkora-attachment://n/a%62.png">`),
  ).toEqual(['link', 'x'])
  expect(below('<img src="zelkora-attachment://other/ab.png">')).toContain('p')
})

describe('copied or linked', () => {
  const candidate = (size: number, hasPath = true) => ({ name: 'a', size, hasPath })
  const choose = async (choice: 'copy' | 'link' | 'proceed' | 'cancel') => {
    await expect.poll(() => useLargeFileChoiceStore.getState().open).toBe(true)
    useLargeFileChoiceStore.getState().choose(choice)
  }

  it('asks nothing for bytes and for small files', async () => {
    await resolveOperationTransferKinds([candidate(2 * GIB, false)])
    expect(page.sent).toEqual([])
    const kindOf = await resolveOperationTransferKinds([candidate(100 * MIB - 1)])
    expect(kindOf?.({ size: 100 * MIB - 1 })).toBe('copy')
  })

  it('asks once for all, and only links what is too large', async () => {
    const sizes = [1, 100 * MIB, GIB, GIB + 1]
    const kinds = resolveOperationTransferKinds(sizes.map(size => candidate(size)))
    await expect
      .poll(() => useLargeFileChoiceStore.getState().info)
      .toMatchObject({
        single: null,
        info: { count: 1 },
        choice: { count: 2 },
        linkOnly: { count: 1 },
      })
    await choose('copy')
    const kindOf = await kinds
    expect(sizes.map(size => kindOf?.({ size }))).toEqual(['copy', 'copy', 'copy', 'link'])
  })

  it('ends an older question by a newer one', async () => {
    const older = resolveOperationTransferKinds([candidate(GIB)])
    await expect.poll(() => useLargeFileChoiceStore.getState().open).toBe(true)
    const newer = resolveOperationTransferKinds([candidate(2 * GIB)])
    expect(await older).toBeNull()
    await choose('proceed')
    expect((await newer)?.({ size: 2 * GIB })).toBe('link')
  })
})

it('asks once where several files go when no project is in front', async () => {
  useProjectsStore.setState({ projects: [{ id: 'сад', status: 'active' }] as Project[] })
  page = connectPage(channel =>
    channel === 'files:import-container' ? { item: { id: 'стр', title: '' }, file: file({}) } : [],
  )
  const files = ['а.pdf', 'б.txt', 'в.pdf'].map(name => new File(['x'], name))
  const window = { key: 'window', owner: null, label: null, zone: 'window' } as const
  const dropped = routeDroppedFiles({ files, dirs: [] }, window)
  await expect.poll(() => usePickerStore.getState().open).toBe(true)
  usePickerStore.getState().pick('сад')
  await dropped
  expect(usePickerStore.getState().open).toBe(false)
  const made = page.sent.flatMap(({ channel, payload }) => {
    const { projectId, project_id } = payload as { projectId?: string; project_id?: string }
    return /^(?:files:import-container|items:create)$/.test(channel)
      ? (projectId ?? project_id)
      : []
  })
  expect(made).toEqual(['сад', 'сад', 'сад'])
})

it.each([
  ['смета.xlsx', 10, false],
  ['журнал.log', 6 * MIB, true],
])('says only of texts that they are too big to edit: %s', async (name, size, isAsked) => {
  const sources: ContainerSource[] = []
  void ingestPickedFile(
    { token: 'т', name, size },
    {
      create: async () => null,
      async importContainer(source) {
        sources.push(source)
        return null
      },
    },
  )
  const isOpen = () => useConfirmStore.getState().request !== null
  await expect.poll(() => isOpen() || sources.length > 0).toBe(true)
  expect(isOpen()).toBe(isAsked)
  useConfirmStore.getState().resolve(null)
})

describe('a dropped folder', () => {
  it('finds its folders in the project, whatever their letters, and makes the others', async () => {
    const created: object[] = []
    const folders = await ensureMirrorFolders(
      {
        list: async () => [
          { id: 'f1', project_id: 'p', name: 'docs', sort_order: 0, parent_id: 'base' },
          { id: 'f2', project_id: 'p', name: '2024', sort_order: 0, parent_id: null },
        ],
        create: async given => ({ id: `new${created.push(given)}` }),
      },
      'p',
      'base',
      ['Docs/2024/Март', 'Docs'],
    )
    expect([...folders]).toEqual([
      ['Docs', 'f1'],
      ['Docs/2024', 'new1'],
      ['Docs/2024/Март', 'new2'],
    ])
    expect(created).toEqual([
      { project_id: 'p', name: '2024', parent_id: 'f1' },
      { project_id: 'p', name: 'Март', parent_id: 'new1' },
    ])
  })

  it.each([
    ['a.txt', 'a (3).txt'],
    ['b.txt', 'b.txt'],
    ['.env', '.env (2)'],
    ['конец.', 'конец. (2)'],
  ])('titles %s as %s', (name, title) => {
    const taken = new Set(['a.txt', 'a (2).txt', 'B.txt', '.env', 'конец.'])
    expect(dedupeTitle(taken, name)).toBe(title)
  })
})

describe('over the window', () => {
  it('shows a new place when the pointer has stayed there', () => {
    const zones = createZoneHysteresis(100)
    const feed = (key: string, ms: number) => zones.feed(key, ms)
    expect([feed('a', 0), feed('b', 10), feed('a', 60), feed('b', 70), feed('b', 169)]).toEqual(
      Array(5).fill('a'),
    )
    expect(feed('b', 170)).toBe('b')
    zones.reset()
    expect(feed('c', 171)).toBe('c')
  })

  it.each([
    [
      { x: 100, y: 100 },
      { left: 120, top: 120 },
    ],
    [
      { x: 900, y: 700 },
      { left: 680, top: 640 },
    ],
    [
      { x: 890, y: 10 },
      { left: 670, top: 30 },
    ],
  ])('places the card beside the pointer at %j', (pointer, place) => {
    const sizes = [
      { width: 200, height: 40 },
      { width: 1000, height: 720 },
    ] as const
    expect(placeDropCard(pointer, ...sizes)).toEqual(place)
  })
})

describe('a text file on a text page', () => {
  let text: string
  let isLocked: boolean
  const target = {
    itemId: 'n1',
    getElements: () => [],
    isEmpty: () => text === '',
    isLocked: () => isLocked,
    loadContent(loaded: string) {
      text = loaded
    },
  }
  const drop = (content: BlobPart) =>
    dropOnTextPage({ files: [new File([content], 'новое.txt')], dirs: [] }, target)
  const replace = async () => {
    const { pending } = useReplacementStore.getState()
    useReplacementStore.setState({ pending: null })
    if (pending) await replaceWithSnapshot(pending)
  }
  const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
  beforeEach(() => {
    text = 'старое'
    isLocked = false
    for (const { id } of useToastStore.getState().toasts) useToastStore.getState().dismiss(id)
    connectWorkspacePorts({ flushAndSaveAll: async () => true })
  })

  it('fills an empty one at once, and replaces another after a version was kept', async () => {
    text = ''
    await drop('новое')
    expect(text).toBe('новое')
    await drop('ещё новее')
    expect(text).toBe('новое')
    await replace()
    expect(text).toBe('ещё новее')
    expect(page.sent).toMatchObject([
      { channel: 'versions:create', payload: { itemId: 'n1', label: 'До замены содержимого' } },
    ])
  })

  it.each([
    ['a page is not saved', () => connectWorkspacePorts({ flushAndSaveAll: async () => false })],
    ['the version is not kept', () => page.failing.add('versions:create')],
    [
      'the page was locked',
      () => {
        isLocked = true
      },
    ],
  ])('replaces nothing when %s', async (_name, fail) => {
    await drop('новое')
    fail()
    await replace()
    expect(text).toBe('старое')
    expect(toasts()).toHaveLength(1)
  })

  it('refuses what is not UTF-8', async () => {
    await drop(Uint8Array.of(0xf2, 0xe5, 0xea))
    expect(useReplacementStore.getState().pending).toBeNull()
    expect(toasts()[0]).toContain('не в UTF-8')
  })
})
