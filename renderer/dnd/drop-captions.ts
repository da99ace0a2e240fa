/*
 * Turns a hovered zone into the caption's text and tells whether it is a refusal. The verdict on a
 * drop between surfaces is asked first; where it gives neither an intent nor a reason, the
 * sidebar's own resolution supplies the text. Names are read from the stores and registry lookups
 * at the moment of the call, without subscribing, so a caption is as fresh as its last building.
 */
import { format, parseISO } from 'date-fns'
import { enUS, ru } from 'date-fns/locale'
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import type { MessageKey } from '../../shared/messages'
import type { Locale } from '../../shared/settings/record'
import type { Translate } from '../../shared/translate'
import { useProjectsStore } from '../projects'
import { useAppStore } from '../shell'
import type { SidebarDragAction, SidebarDropResolution } from '../sidebar'
import { resolveCrossSurfaceVerdict } from './cross-surface'
import { getSidebarFolderInfoLookup, getWorkspaceFolderNameLookup } from './drag-registry'
import type { DropIntent, RefusalReason } from './drop-intents'
import type { DragSource, DropZoneId } from './zone-ids'

// What a drop here would do, or why it can't be, in a line below the dragged thing.

export interface DropCaption {
  text: string
  /**
   * True when the text gives the reason for a refusal instead of the effect of a drop.
   */
  forbidden: boolean
}

export function buildDropCaption(
  source: DragSource,
  hoveredZoneId: DropZoneId | null,
  resolution: SidebarDropResolution | null,
  t: Translate,
  locale: Locale,
): DropCaption | null {
  const verdict = hoveredZoneId ? resolveCrossSurfaceVerdict(source, hoveredZoneId) : null
  if (verdict?.kind === 'intent') {
    return { text: intentText(verdict.intent, t, locale), forbidden: false }
  }
  // A refusal without a reason falls through to the sidebar's text, as does a null verdict.
  if (verdict?.reasonKey) {
    // The project now open, not the one the dragged item belongs to: a refusal can then name whose
    // board is shown.
    const project = projectName(useAppStore.getState().currentProjectId) ?? ''
    return { text: t(REASON_KEYS[verdict.reasonKey], { project }), forbidden: true }
  }
  const text = resolution && sidebarText(resolution.action, t)
  return text ? { text, forbidden: false } : null
}

/**
 * Typed as a full Record, so a new refusal reason doesn't compile until it has a message here.
 */
const REASON_KEYS: Record<RefusalReason, MessageKey> = {
  foreignProjectBoard: 'dnd.reasonForeignProjectBoard',
  foreignProjectCalendar: 'dnd.reasonForeignProjectCalendar',
  multiSelectTree: 'dnd.reasonMultiSelectTree',
  recurringSchedule: 'dnd.reasonRecurringSchedule',
  factsLoading: 'dnd.reasonFactsLoading',
}

function intentText(intent: DropIntent, t: Translate, locale: Locale): string {
  switch (intent.kind) {
    case 'move-to-board': {
      const { columns } = useAppStore.getState().kanban
      const column = columns.find(({ id }) => id === intent.columnId)
      // A column that is no longer in the store leaves just the first part, without the separator.
      const head = joined(' · ', t('dnd.moveToBoard'), column && kanbanColumnLabel(column, t))
      return `${head} — ${t('dnd.leavesTree')}`
    }
    case 'return-to-tree': {
      const { projectId, folderId } = intent
      const place = joined(' / ', projectName(projectId), itemFolderName(projectId, folderId))
      return joined(' → ', t('dnd.returnToTree'), place)
    }
    case 'schedule': {
      // parseISO takes a bare date as local midnight. `new Date('2026-03-05')` would take it as
      // UTC and show 4 March west of Greenwich.
      const day = format(parseISO(intent.dateKey), 'd MMMM', {
        locale: locale === 'ru' ? ru : enUS,
      })
      // A null time means the whole day: "5 марта" instead of "5 марта, 10:00".
      const slot = joined(', ', day, intent.time)
      return `${t('dnd.scheduleOn')} · ${slot} — ${t('dnd.staysInTree')}`
    }
  }
}

function sidebarText(action: SidebarDragAction, t: Translate): string | null {
  // An unknown name gives no caption rather than a sentence with a gap in it.
  const moveTo = (name: string | null | undefined) => (name ? t('dnd.moveTo', { name }) : null)
  const moveToWorkspaceFolder = (id: string | null) =>
    id === null ? t('dnd.moveToTopLevel') : moveTo(getWorkspaceFolderNameLookup()?.(id))
  switch (action.kind) {
    case 'noop':
      return null
    case 'reorder-item':
    case 'reorder-workspace':
    case 'reorder-projects':
      return t('dnd.reorder')
    case 'move-item': {
      // The action comes in two shapes: with an `itemId` the target is `folderId`, without one it
      // is `parentId`. In both, null stands for the project's top level, which is captioned by the
      // project's name.
      const folderId = action.itemId === undefined ? action.parentId : action.folderId
      return moveTo(
        folderId === null
          ? projectName(action.projectId)
          : itemFolderName(action.projectId, folderId),
      )
    }
    case 'move-workspace':
      return moveToWorkspaceFolder(action.parentId)
    case 'move-project':
      return moveToWorkspaceFolder(action.folderId)
  }
}

function projectName(projectId: string | null): string | undefined {
  return useProjectsStore.getState().projects.find(({ id }) => id === projectId)?.name
}

/**
 * Undefined for the top level, for an unknown folder, and while no lookup is registered; callers
 * then leave the folder out or drop the caption.
 */
function itemFolderName(projectId: string, folderId: string | null): string | undefined {
  return folderId === null ? undefined : getSidebarFolderInfoLookup()?.(projectId, folderId)?.name
}

/**
 * Drops null, undefined and empty parts, so a separator stands only between two real ones:
 * 'Запуск' and undefined give 'Запуск'.
 */
function joined(separator: string, ...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(separator)
}
