/*
 * Checks the picker's rows from end to end: projects and folders are built into rows, filtered by
 * a query, grouped and joined into one line per case.
 */
import { expect, it } from 'vitest'
import type { Project } from '../../../shared/records'
import {
  buildPickerProjects,
  filterPickerProjects,
  groupPickerProjects,
} from './project-picker-rows'

const project = (name: string, folder_id: string | null = null, status = 'active') =>
  ({ id: name, name, folder_id, status, color: '#6366f1' }) as Project
/**
 * "Дом" points at a folder that doesn't exist, so it is listed like "Ёлка", which has none.
 */
const projects = [
  project('Ёлка'),
  project('Дом', 'gone'),
  project('Склад', 'w'),
  project('Архив', 'w', 'archived'),
  project('Реклама', 'w'),
  project('Грядки', 'g'),
]
const folders = [
  { id: 'w', name: 'Работа' },
  { id: 'g', name: 'Огород' },
]

// "Архив" is archived and stays out even when it is allowed. An empty allow-list gives nothing,
// where null gives everything.
it.each([
  ['', null, 'Огород: Грядки; Работа: Реклама, Склад; -: Дом, Ёлка'],
  [' РАБ ', null, 'Работа: Реклама, Склад'],
  ['', ['Дом', 'Архив'], '-: Дом'],
  ['', [], ''],
])('lists the projects for "%s", of %j', (query, allowed, list) => {
  const rows = filterPickerProjects(buildPickerProjects(projects, folders, allowed), query)
  const groups = groupPickerProjects(rows).map(
    ({ group, rows }) => `${group ?? '-'}: ${rows.map(({ name }) => name).join(', ')}`,
  )
  expect(groups.join('; ')).toBe(list)
})
