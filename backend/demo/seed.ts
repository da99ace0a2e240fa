/*
 * Writes the demo projects into the store, in English or in their own words, depending on the
 * interface language. For a missing project it creates the row, then the folders, then the items,
 * and records the origin at the end. Items point to one another by name, so make follows the
 * references in a text and inserts their targets first, while rank and time are fixed by the place
 * in the list. Dates are counted from the moment of seeding, and columns and priorities are fitted
 * to the board and the settings found there.
 */
import { createHash } from 'node:crypto'
import { addDays, addMinutes, formatISO, isWeekend, parse } from 'date-fns'
import { keyAfter } from '../../shared/board/order-keys'
import { getDefaultPriorityId } from '../../shared/board/priorities'
import { uriOfItem } from '../../shared/items/uri'
import type { Basis } from '../basis'
import type { ItemRow } from '../items/rows'
import { slugOfTitle } from '../items/slugs'
import { insertItem, type NewItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import { createProject } from '../projects/create'
import { hasProject } from '../projects/store'
import type { Store } from '../store/store'
import { type DemoItem, type DemoProject, type DemoTask, inEnglish } from './demo-project'
import { diagramBody } from './diagram'
import { demoProjects } from './projects'

// Inside a write. Makes the projects that are missing and leaves the others alone.
export function seedDemo(context: Basis): void {
  const isEnglish = context.settings.get().uiLocale === 'en'
  for (const project of demoProjects) {
    if (!hasProject(context.store, project.id)) {
      seedProject(context, isEnglish ? inEnglish(project) : project)
    }
  }
}

function seedProject(context: Basis, project: DemoProject): void {
  const { store } = context
  // Comes first, because folders and items carry project.id, and the row gets that id only here.
  createWithId(context, project)
  const folderIds = new Map(
    project.folders.map((name, order) => {
      const id = exampleId(store, 'if', project.id, name)
      store.run(
        'INSERT INTO item_folders (id, project_id, name, sort_order) VALUES (?, ?, ?, ?)',
        id,
        project.id,
        name,
        order,
      )
      return [name, id]
    }),
  )
  // Ranks are handed out before any item is inserted: make may jump ahead to a linked item, and
  // its place in the sidebar must still be the one it has in the list.
  const ranks = new Map<DemoItem, string>()
  let rank: string | null = null
  for (const item of project.items) {
    rank = keyAfter(rank)
    ranks.set(item, rank)
  }
  const made = new Map<DemoItem, ItemRow>()

  // What a text links to has to be there before it.
  function make(item: DemoItem): ItemRow {
    // An item linked from several texts, or reached again by the loop below, is inserted once.
    const before = made.get(item)
    if (before) return before
    const names = [...htmlOf(item).matchAll(REFERENCE)].map(([, , name]) => name)
    // A name that no item has is left out here; bodyOf throws when it meets it.
    const links = new Map(
      project.items.flatMap(other =>
        other.name && names.includes(other.name) ? [[other.name, make(other)]] : [],
      ),
    )
    // Lists of recent pages show them in the order in which they are written down.
    const madeAt = addMinutes(context.now(), -project.items.indexOf(item))
    const fields = newItem(context, project, item)
    // Code shares the n of pages, since both are stored as notes.
    const kind = item.kind === 'diagram' ? 'd' : item.kind === 'task' ? 't' : 'n'
    const time = madeAt.toISOString()
    const row = insertItem(
      context,
      {
        ...fields,
        body: bodyOf(item, links),
        sidebar_rank: ranks.get(item),
        sidebar_folder_id: folderIds.get(item.folder ?? '') ?? null,
      },
      {
        id: exampleId(store, kind, project.id, item.title),
        slug: slugOfTitle(item.title),
        created_at: time,
        updated_at: time,
      },
    )
    // Set only after the insert, so references between items mustn't form a circle: make would
    // call itself without end.
    made.set(item, row)
    return row
  }
  for (const item of project.items) make(item)
  // Last: until now every change would have made the project the user's own.
  store.run(`INSERT INTO project_origin (project_id, origin) VALUES (?, 'demo')`, project.id)
}

// The same on every device: where the examples of two meet, in a fleet or an archive, they are one.
// What was deleted keeps its id.
function exampleId(store: Store, prefix: string, ...names: string[]): string {
  // Here time counts attempts. The first hashes 0, the project id and the name, joined by slashes;
  // if that id is taken, the next begins with 1, and so on. The query doesn't look at deleted_at,
  // so an item in the trash still holds its id.
  for (let time = 0; ; time++) {
    const hash = createHash('sha256').update([time, ...names].join('/'))
    const id = `${prefix}_${hash.digest('hex').slice(0, 16)}`
    const isTaken = store.get(
      `SELECT 1 FROM items WHERE id = :id UNION ALL SELECT 1 FROM item_folders WHERE id = :id
       UNION ALL SELECT 1 FROM sync_records WHERE id IN ('item/' || :id, 'item-folder/' || :id)`,
      { id },
    )
    if (!isTaken) return id
  }
}

function createWithId(context: Basis, project: DemoProject): void {
  const { id } = createProject(context, {
    name: project.name,
    goal: project.goal,
    color: project.color,
    icon: project.icon,
  })
  const palette = Object.entries(project.labels).map(([name, color]) => ({ name, color }))
  // Nothing refers to the new project yet.
  context.store.run(
    'UPDATE projects SET id = ?, label_palette = ? WHERE id = ?',
    project.id,
    JSON.stringify(palette),
    id,
  )
}

function newItem(context: Basis, project: DemoProject, item: DemoItem): Omit<NewItem, 'body'> {
  const boards = boardsOf(context)
  const common = {
    title: item.title,
    project_id: project.id,
    status: boards.firstColumn(project.id),
    priority: getDefaultPriorityId(context.settings.get().priorities),
  }
  switch (item.kind) {
    case 'page':
      return { ...common, type: 'note' }
    case 'code':
      return {
        ...common,
        type: 'note',
        body_format: 'text',
        language: item.language,
        lang_pinned: true,
      }
    case 'diagram':
      return { ...common, type: 'diagram' }
    case 'task': {
      const columns = boards.boardOf(project.id).columns.map(column => column.id)
      // Three columns give 0, 1 and 2. With two, doing falls back to 0 and done is 1. With none,
      // done is -1, finds no column and takes the common status.
      const place = { todo: 0, doing: columns.length > 2 ? 1 : 0, done: columns.length - 1 }
      const levels = context.settings.get().priorities?.levels.map(level => level.id)
      // The settings may lack the level that the example asks for; 'high' then gives way to the
      // default. Where the settings have no levels at all, the example's priority passes
      // unchecked.
      const hasLevel = item.priority && (!levels || levels.includes(item.priority))
      return {
        ...common,
        ...scheduleOf(item, project.isWork, context.now()),
        type: 'task',
        status: columns[place[item.column]] ?? common.status,
        priority: hasLevel && item.priority ? item.priority : common.priority,
        labels: item.labels?.map(name => ({ name, color: project.labels[name] ?? '' })),
        checklist: item.checklist?.map((text, index) => ({
          id: String(index),
          text: text.replace(/^\+ /, ''),
          done: text.startsWith('+ '),
        })),
      }
    }
  }
}

function scheduleOf(task: DemoTask, isWork: boolean, now: Date) {
  // Without a day the task gets no recurrence either, even if repeats is set.
  if (task.day === undefined) return {}
  const day = plannedDay(now, task.day, isWork)
  const recurrence = task.repeats
    ? JSON.stringify({ freq: task.repeats, interval: 1, end: { type: 'never' } })
    : null
  if (!task.time) {
    const last = task.lastDay === undefined ? null : plannedDay(now, task.lastDay, isWork)
    return { due_date: dayText(day), due_end_date: last && dayText(last), recurrence }
  }
  // parse takes the date from day and the hour from the text, in local time: 15:00 at UTC+3 is
  // stored as 12:00 UTC. A lastDay plays no part once there is a time.
  const [start, end] = task.time.map(time => parse(time, 'HH:mm', day).toISOString())
  return { scheduled_at: start, scheduled_end_at: end, all_day: false, recurrence }
}

// Work that would fall on a weekend moves away from today.
function plannedDay(now: Date, offset: number, isWork: boolean): Date {
  let day = addDays(now, offset)
  // Seeded on a Friday, offset 2 is a Sunday and becomes Monday; offset -6 is a Saturday and
  // becomes the Friday before, so finished work stays in the past. Offset 0 counts as forward.
  while (isWork && isWeekend(day)) day = addDays(day, offset < 0 ? -1 : 1)
  return day
}

function dayText(date: Date): string {
  // The local calendar day. toISOString would give the day in UTC, which just after midnight east
  // of Greenwich is still yesterday.
  return formatISO(date, { representation: 'date' })
}

/**
 * Two forms: [[sql]] becomes a link, [[id:sql]] becomes the bare id. matchAll needs the g flag,
 * and with it replace goes through the whole text.
 */
const REFERENCE = /\[\[(id:)?([^\]]+)\]\]/g

function htmlOf(item: DemoItem): string {
  return 'html' in item && item.html ? item.html : ''
}

function bodyOf(item: DemoItem, links: ReadonlyMap<string, ItemRow>): string {
  // The text begins with the line break after the opening quote of its template. Later breaks
  // stay, and double brackets in code are never taken for references.
  if (item.kind === 'code') return item.text.trimStart()
  if (item.kind === 'diagram') return diagramBody(item.sketch)
  return htmlOf(item)
    .replace(/\s*\n\s*/g, '')
    .replace(REFERENCE, (_, isId: string | undefined, name: string) => {
      const target = links.get(name)
      if (!target) throw new Error(`${item.title}: no item is named ${name}`)
      return isId ? target.id : linkTo(target)
    })
}

// Our own titles hold no letter that would have to be escaped.
function linkTo(item: ItemRow): string {
  const { id, title } = item
  return `<a href="${uriOfItem(item)}" data-zelkora-item-id="${id}" class="zelkora-item-link">${title}</a>`
}
