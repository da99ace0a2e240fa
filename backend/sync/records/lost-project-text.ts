import { createHash } from 'node:crypto'
import { DEFAULT_KANBAN_SETTINGS, getFirstColumnId } from '../../../shared/board/columns'
import { getDefaultPriorityId } from '../../../shared/board/priorities'
import { escapeText } from '../../../shared/editor/html-text'
import { slugOfTitle } from '../../items/slugs'
import { insertItem } from '../../items/write'
import type { Value } from '../merge'
import type { Local } from './news'
import { rowOf } from './state'

// T6. Projects have no versions: a goal or description that lost becomes a page of the project, on
// the device that wrote it and on those where the two met: all make the same one. `name` is the same
// each time it is met.
export function keepAsPage(local: Local, projectId: string, name: string, text: Value): void {
  const { now, store } = local
  const project = store.get<{ name: string }>('SELECT name FROM projects WHERE id = ?', projectId)
  const id = `n_${createHash('sha256').update(name).digest('hex').slice(0, 16)}`
  if (!project) {
    // It may come back for what lies in it (D2).
    store.run('UPDATE sync_records SET waits_for = :from WHERE lost_from = :from', {
      from: `project/${projectId}`,
    })
    return
  }
  if (rowOf(store, `item/${id}`) || store.get('SELECT 1 FROM items WHERE id = ?', id)) return
  const { goal, body } = text as { goal?: Value; body?: Value }
  const parts = [
    typeof goal === 'string' && goal !== '' ? `<p>${escapeText(goal)}</p>` : '',
    typeof body === 'string' ? body : '',
  ]
  if (parts.every(part => part === '')) return
  const time = now().toISOString()
  insertItem(
    local,
    {
      type: 'note',
      title: project.name,
      project_id: projectId,
      status: getFirstColumnId(DEFAULT_KANBAN_SETTINGS),
      priority: getDefaultPriorityId(undefined),
      body: parts.join(''),
    },
    { id, slug: slugOfTitle(project.name), created_at: time, updated_at: time },
  )
  local.news.items()
}
