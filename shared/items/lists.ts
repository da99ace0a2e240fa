import type { Item, ItemType, Project, ProjectFolder, ProjectItemFolder } from '../records'

// What lists answer

export type TodayItem = Pick<
  Item,
  | 'id'
  | 'title'
  | 'type'
  | 'body_format'
  | 'due_date'
  | 'scheduled_at'
  | 'all_day'
  | 'project_id'
  | 'locked'
  | 'sidebar_sort_order'
  | 'sidebar_rank'
  | 'sidebar_folder_id'
> & { project_name: string; project_color: string; status?: string }

// The tree of the whole store: spaces, projects and folders with what lies in them.
export interface TodayData {
  date: string
  notesByProject: Record<string, TodayItem[]>
  diagramsByProject?: Record<string, TodayItem[]>
  itemFoldersByProject?: Record<string, ProjectItemFolder[]>
  projects: Project[]
  archived: Project[]
  folders: ProjectFolder[]
  // What each project's board shows; a missing project has none.
  boardCountsByProject?: Record<string, number>
}

export type CalendarEvent = Pick<
  Item,
  | 'id'
  | 'title'
  | 'type'
  | 'due_date'
  | 'due_end_date'
  | 'scheduled_at'
  | 'scheduled_end_at'
  | 'all_day'
  | 'status'
  | 'priority'
  | 'project_id'
  | 'on_board'
  | 'recurrence'
> & { project_name: string; project_color: string; locked: boolean }

export interface ItemLinkRow {
  id: string
  slug: string
  title: string
  type: ItemType
  project_id: string
  project_name: string
}

export interface RecentItem {
  id: string
  title: string
  type: ItemType
  status: string
  updated_at: string
  project_id: string
  project_name: string
  project_color: string
}

export interface LinkGraphNode {
  id: string
  // Steps from the focus.
  depth: number
  type: ItemType
  body_format: 'html' | 'text'
  language: string
  title: string
  project_name: string
  locked: boolean
  snippet?: string
  updated_at: string
  out_count: number
  in_count: number
  // The graph leaves out some of its links.
  has_more: boolean
}

export interface LinkListRow
  extends Pick<LinkGraphNode, 'id' | 'type' | 'body_format' | 'title' | 'project_name'> {
  // Its links to others than the focus.
  beyond: number
}

export interface LinkGraph {
  center: string
  // As many as can be drawn.
  nodes: LinkGraphNode[]
  // The source's body refers to the target.
  edges: { source: string; target: string }[]
  // All that the focus refers to, and all that refer to it. Who does both stands in both.
  outbound: LinkListRow[]
  backlinks: LinkListRow[]
}
