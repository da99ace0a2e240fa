export type { SidebarDragAction, SidebarDropResolution } from './sidebar-types'
