import type { TodayItem } from '../../shared/items/lists'
import type { Project } from '../../shared/records'
import { compareUnits } from '../../shared/text/compare-units'
import type { ListedItem, Summaries } from '../items/summaries'
import type { StoreFollower } from '../store/follower'

interface TreeList {
  project: Pick<Project, 'name' | 'color'>
  items: readonly ListedItem[]
  rows: TodayItem[]
}

// The pages or the diagrams in the tree of each project. A list in which nothing has changed
// is the same one again, so that it need not be sent again.
export class TreeLists implements StoreFollower {
  private lists = new Map<string, TreeList>()

  constructor(
    private readonly summaries: Summaries,
    private readonly holds: (item: ListedItem) => boolean,
  ) {}

  byProject(projects: readonly Project[]): Record<string, TodayItem[]> {
    const groups = new Map<string, ListedItem[]>(projects.map(({ id }) => [id, []]))
    for (const item of this.summaries.all()) {
      if (item.on_board === 0 && this.holds(item)) groups.get(item.project_id)?.push(item)
    }
    const before = this.lists
    this.lists = new Map()
    for (const project of projects) {
      const items = groups.get(project.id) ?? []
      if (items.length === 0) continue
      const known = before.get(project.id)
      const isSame =
        known?.project.name === project.name &&
        known.project.color === project.color &&
        known.items.length === items.length &&
        items.every((item, at) => item === known.items[at])
      const rows = isSame ? known.rows : treeRows(items, project)
      this.lists.set(project.id, { project, items, rows })
    }
    return Object.fromEntries([...this.lists].map(([id, { rows }]) => [id, rows]))
  }

  storeLocked(): void {
    this.lists.clear()
  }
}

function treeRows(items: readonly ListedItem[], project: Project): TodayItem[] {
  return [...items]
    .sort((a, b) => compareUnits(a.sidebar_rank, b.sidebar_rank) || compareUnits(a.id, b.id))
    .map(item => ({
      id: item.id,
      title: item.title,
      type: item.type,
      body_format: item.body_format,
      due_date: item.due_date,
      scheduled_at: item.scheduled_at,
      all_day: item.all_day === 1,
      project_id: item.project_id,
      project_name: project.name,
      project_color: project.color,
      status: item.status,
      locked: item.locked === 1,
      sidebar_rank: item.sidebar_rank,
      sidebar_folder_id: item.sidebar_folder_id,
    }))
}
