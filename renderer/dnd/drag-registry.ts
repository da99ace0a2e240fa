import type { ComponentType, ReactNode } from 'react'
import type { KanbanColumn } from '../../shared/board/columns'
import type { Item } from '../../shared/records'
import type { SidebarDropResolution } from '../sidebar'
import type { DragHover } from './drag-state'
import type { DragSource, DropZoneId, RowBand } from './zone-ids'

// What the engine knows of sidebar, board, calendar and editors: each puts its functions and
// measures into these slots and takes them out when it leaves. A slot is read anew at each
// use, so who registers again during a drag is heard from the next move on.

export interface DragCommitBase {
  source: DragSource
  hoveredZoneId: DropZoneId | null
  // Among what the zone shows, the dragged one included.
  insertIndex: number
  band: RowBand | null
}

// Drops. They come only where the hover was allowed. What answers with a promise is started
// and not awaited; it reports its own failures.

// Asked first. True: the drop is done.
export const [registerCrossSurfaceCommit, getCrossSurfaceCommit] =
  slot<(base: DragCommitBase) => boolean>()

export interface CrossSurfaceHoverResult {
  allowed: boolean
}

// Null: the drag stays on its own surface, whose rules hold.
export const [registerCrossSurfaceHover, getCrossSurfaceHover] =
  slot<(source: DragSource, zoneId: DropZoneId) => CrossSurfaceHoverResult | null>()

export const [registerSidebarDropValidator, getSidebarDropValidator] =
  slot<(base: DragCommitBase) => boolean>()

export const [registerSidebarDropResolver, getSidebarDropResolver] =
  slot<(base: DragCommitBase) => SidebarDropResolution | null>()

export type DragCommit = (base: DragCommitBase) => Promise<void>

export const [registerSidebarDragCommit, getSidebarDragCommit] = slot<DragCommit>()
export const [registerBoardDragCommit, getBoardDragCommit] = slot<DragCommit>()
export const [registerBoardColumnDragCommit, getBoardColumnDragCommit] = slot<DragCommit>()

// Rows that open under a resting pointer

const [setDragAutoExpand, getDragAutoExpand] = slot<(rowZoneId: DropZoneId) => void>()
const [registerAutoExpandCancelHook, getAutoExpandCancelHook] = slot<() => void>()

export { getDragAutoExpand, registerAutoExpandCancelHook }

export function registerDragAutoExpand(expand: ((rowZoneId: DropZoneId) => void) | null): void {
  setDragAutoExpand(expand)
  if (!expand) getAutoExpandCancelHook()?.()
}

// Null: no such row, or nothing to open in it.
export type RowExpandLookup = (rowZoneId: DropZoneId) => { collapsed: boolean } | null

export const [registerSidebarRowExpandState, getSidebarRowExpandState] = slot<RowExpandLookup>()

// Names for the captions

export interface SidebarFolderInfo {
  name: string
}

export const [registerSidebarFolderInfoLookup, getSidebarFolderInfoLookup] =
  slot<(projectId: string, folderId: string) => SidebarFolderInfo | null>()

export const [registerWorkspaceFolderNameLookup, getWorkspaceFolderNameLookup] =
  slot<(folderId: string) => string | null>()

// Scrolling near an edge. `rerun` is called after each step: what lies under the resting
// pointer has changed.

export interface SidebarAutoScrollHandle {
  update(clientX: number, clientY: number, rerun?: () => void): void
  stop(): void
}

export const [registerSidebarAutoScroll, getSidebarAutoScroll] = slot<SidebarAutoScrollHandle>()

export interface CalendarDropAdapter {
  // The slot's zone.
  hitTest(x: number, y: number): DropZoneId | null
  // Its visible part, in the window.
  slotBox(zoneId: DropZoneId): { left: number; top: number; width: number; height: number } | null
  updateAutoScroll(x: number, y: number, rerun?: () => void): void
  stopAutoScroll(): void
  dispose(): void
}

export const [registerCalendarDropAdapter, getCalendarDropAdapter] = slot<CalendarDropAdapter>()

// The board

// What is dragged looks as it does on the board, which draws it.
export interface CardLookProps {
  item: Item
  projectColor: string | undefined
  // In the column of what is done.
  done: boolean
}

export interface ColumnLookProps {
  column: KanbanColumn
  cardCount: number
  // The cards.
  children: ReactNode
}

export interface BoardColumnPreviewContext {
  Column: ComponentType<ColumnLookProps>
  Card: ComponentType<CardLookProps>
  // As drawn: none in a collapsed column.
  getColumnItems(columnId: string): readonly Item[]
  getProjectColor(projectId: string): string | undefined
  isLastColumn(columnId: string): boolean
}

export const [registerBoardColumnPreview, getBoardColumnPreview] = slot<BoardColumnPreviewContext>()

export interface KanbanCardPreviewContext {
  Card: ComponentType<CardLookProps>
  getItem(itemId: string): Item | undefined
  getProjectColor(projectId: string): string | undefined
  isLastColumn(zoneId: DropZoneId): boolean
}

export const [registerKanbanCardPreview, getKanbanCardPreview] = slot<KanbanCardPreviewContext>()

const NOTHING_SELECTED: ReadonlySet<string> = new Set()
const [setBoardSelectedIds, boardSelectedIds] = slot<ReadonlySet<string>>()
export const registerBoardSelectedIds = setBoardSelectedIds

export function getBoardSelectedIds(): ReadonlySet<string> {
  return boardSelectedIds() ?? NOTHING_SELECTED
}

export interface BoardDragLifecycle {
  // At every press that may become a drag, of any kind.
  onDragStart?(): void
}

export const [registerBoardDragLifecycle, getBoardDragLifecycle] = slot<BoardDragLifecycle>()

let isCardDragged = false

export function setBoardCardDragActive(active: boolean): void {
  isCardDragged = active
}

export function isBoardCardDragActive(): boolean {
  return isCardDragged
}

// Where a card or a column would land on the board. Its rules remember the way of the drag.
export interface BoardHover {
  start(source: DragSource): void
  // Scrolls the column under the pointer as well. Null: not over the board.
  resolve(source: DragSource, point: Point): DragHover | null
  end(): void
}

export const [registerBoardHover, getBoardHover] = slot<BoardHover>()

// Measured at the press, cleared when the drag ends

export interface Size {
  width: number
  height: number
}

export interface KanbanCardDragMetrics extends Size {
  gap: number
}

export const [registerKanbanCardDragMetrics, getKanbanCardDragMetrics] =
  slot<KanbanCardDragMetrics>()

export interface KanbanSourceSlotMetrics {
  zoneId: DropZoneId
  slotSizes: readonly number[]
  slotOffsets: readonly number[]
}

export const [registerKanbanSourceSlotMetrics, getKanbanSourceSlotMetrics] =
  slot<KanbanSourceSlotMetrics>()

export type ColumnDragMetrics = Size
export const [registerColumnDragMetrics, getColumnDragMetrics] = slot<ColumnDragMetrics>()

export type SidebarRowDragMetrics = Size
export const [registerSidebarRowDragMetrics, getSidebarRowDragMetrics] =
  slot<SidebarRowDragMetrics>()

export interface SidebarRowPreviewInfo {
  icon: 'note-text' | 'note-doc' | 'diagram' | 'folder' | 'project'
  // Of a project.
  color?: string
  label: string
}

export const [registerSidebarRowDragPreview, getSidebarRowDragPreview] =
  slot<SidebarRowPreviewInfo>()

export interface Point {
  x: number
  y: number
}

// Where the pointer took hold, from the top left corner of what it dragged last.
export const DEFAULT_GRAB_OFFSET: Point = { x: 12, y: 12 }
let grabOffset = DEFAULT_GRAB_OFFSET

export function registerKanbanGrabOffset(offset: Point): void {
  grabOffset = offset
}

export function getKanbanGrabOffset(): Point {
  return grabOffset
}

function slot<Value>(): [register: (value: Value | null) => void, get: () => Value | null] {
  let current: Value | null = null
  return [
    value => {
      current = value
    },
    () => current,
  ]
}
