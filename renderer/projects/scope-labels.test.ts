/*
 * Checks the texts made for a scope and for its create button, using the real Russian messages.
 * Both groups share the same few projects and folders, and whole objects are compared, so an
 * unexpected color or second line fails a case.
 */
import { describe, expect, it } from 'vitest'
import type { Scope } from '../../shared/projects/scope'
import type { Project, ProjectFolder } from '../../shared/records'
import { type Translate, t as translate } from '../../shared/translate'
import { describeCreateButton, describeScope } from './scope-labels'

const t: Translate = (key, params) => translate('ru', key, params)
const project = (id: string, values: Partial<Project> = {}) =>
  ({ id, name: id, color: '#F97', status: 'active', folder_id: null, ...values }) as Project
/**
 * Only the id and name are filled in, as the labels read nothing else of a folder.
 */
const folders = [
  { id: 'f', name: 'Склады' },
  { id: 'old', name: 'Старое' },
] as ProjectFolder[]
/**
 * "Склады" has three projects, one of them archived, which gives the count of 2. "Старое" has only
 * an archived one and so gets no count.
 */
const projects = [
  project('Переезд', { folder_id: 'f' }),
  project('Каталог', { folder_id: 'f' }),
  project('Архив', { folder_id: 'f', status: 'archived' }),
  project('Ярмарка', { folder_id: 'old', status: 'archived' }),
]
const inProject = (projectId: string): Scope => ({ kind: 'project', projectId })
const inFolder = (folderId: string): Scope => ({ kind: 'folder', folderId })

describe('the name of a scope', () => {
  // The short color "#F97" comes out as "#ff9977": each digit doubled, in lower case.
  it.each<[string, Scope, object]>([
    ['all projects', { kind: 'all' }, { text: 'Все проекты' }],
    ['an archived project', inProject('Архив'), { text: 'Архив', color: '#ff9977' }],
    ['a project that is gone', inProject('x'), { text: 'Проект' }],
    ['a folder counts active projects', inFolder('f'), { text: 'Склады', subText: '2 пр.' }],
    ['a folder without active ones', inFolder('old'), { text: 'Старое' }],
    ['a folder that is gone', inFolder('x'), { text: 'Папка' }],
  ])('%s', (_name, scope, description) => {
    expect(describeScope(scope, projects, folders, t)).toEqual(description)
  })
})

describe('the tooltip of a create button', () => {
  // A shortcut shows outside a single project, and only for notes and diagrams. Inside a project
  // its name takes that place.
  it.each<[Scope, 'note' | 'task' | 'diagram', string]>([
    [{ kind: 'all' }, 'note', 'Создать страницу (⌘+N)'],
    [inFolder('f'), 'diagram', 'Создать схему (⌘+Shift+N)'],
    [{ kind: 'all' }, 'task', 'Создать задачу'],
    [inProject('Переезд'), 'note', 'Создать страницу — «Переезд»'],
  ])('%o, %s: %s', (scope, type, tooltip) => {
    // The platform is fixed because the shortcut's text depends on it.
    expect(describeCreateButton(scope, type, projects, folders, t, 'darwin')).toEqual({ tooltip })
  })
})
