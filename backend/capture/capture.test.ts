/*
 * Tests quick notes from three sides: text turned into a title and a page, a command line run
 * through a real shell, and the choice of project on a started backend. The steps of the last one
 * build on each other, so their order matters.
 */
import { execFileSync } from 'node:child_process'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'
import { textToDocument } from '../texts/text-to-document'
import { commandLine } from './command-line'
import { noteOfText } from './note-of-text'

/**
 * The emoji is one letter made of 5 UTF-16 units. After 119 letters it would bring the title to
 * 124, over the limit of 120, so the title ends before it.
 */
const long = `${'а'.repeat(119)}👩‍🚀 и ещё`

it.each([
  ['one line', 'Лампа', 'Лампа', ''],
  [
    'a line and a text',
    'Лампа \n\n  <60 Вт\n\nE27 & матовая',
    'Лампа',
    '  <60 Вт\n\nE27 & матовая',
  ],
  ['a long line, cut between letters', long, 'а'.repeat(119), long],
])('makes a page of %s', (_name, text, title, body) => {
  const asDocument = textToDocument({ text: body, language: 'plain', isPinned: false })
  expect(noteOfText(text)).toEqual({ title, body: asDocument })
})

it.skipIf(process.platform === 'win32')('writes a command as a shell reads it', () => {
  const parts = ['/opt/a b', "it's", '$HOME', '--capture']
  // `printf` repeats its format for each argument. A path split at its blank or an expanded
  // `$HOME` would change the printed lines.
  const line = commandLine(['printf', '%s\\n', ...parts])
  expect(execFileSync('sh', ['-c', line], { encoding: 'utf8' })).toBe(`${parts.join('\n')}\n`)
})

describe('the project of a quick note', () => {
  let app: TestBackend
  beforeEach(() => {
    app = startTestBackend()
  })
  afterEach(() => app.close())

  it('is one of the active space, and the last one used', () => {
    const create = (name: string, folder_id?: string) =>
      app.invoke('projects:create', { name, folder_id }).id
    const folder = app.invoke('folders:create', { name: 'Дом' })
    const kitchen = create('Кухня', folder.id)
    const garden = create('Сад', folder.id)
    const offered = () => app.invoke('capture:projects')
    expect(offered()).toMatchObject({ targetProjectId: app.projectId })
    app.invoke('settings:save', { activeSpaceId: folder.id })
    expect(offered()).toMatchObject({ projects: [{ id: kitchen }, { id: garden }] })

    app.invoke('capture:save', { text: 'Лампа', projectId: garden })
    // The garden is second in the list, so this shows a remembered target: the fallback would be
    // the kitchen.
    expect(offered().targetProjectId).toBe(garden)
    expect(app.invoke('items:list', { projectId: garden })).toMatchObject([{ title: 'Лампа' }])

    app.invoke('projects:archive', { id: garden })
    expect(() => app.invoke('capture:save', { text: 'Ещё', projectId: garden })).toThrow(
      'Проект больше недоступен — выберите другой',
    )
    // This was the last active project of the space. Nothing is left to propose, and a save that
    // names no project fails.
    app.invoke('projects:archive', { id: kitchen })
    expect(offered()).toEqual({ projects: [], targetProjectId: null })
    expect(() => app.invoke('capture:save', { text: 'Ещё' })).toThrow(/Нет проектов/)
  })
})
