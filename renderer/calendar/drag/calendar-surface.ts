/*
 * Turns a drag over the grid into an offer to schedule an item. The hit test asks the adapter for
 * the zone under the pointer; take gets that zone back and has it resolved, with the facts of the
 * item, into an intent or a refusal. The offer carries a caption and, if it isn't refused, a
 * commit that passes the intent to the function given from outside.
 */
import type { MessageKey } from '../../../shared/messages'
import {
  classifyCrossSurfaceZone,
  type DragCommitBase,
  type DragSurface,
  type DropIntentItemFacts,
  type DropOffer,
  type DropZoneId,
} from '../../dnd'
import { useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import {
  buildIntentCaption,
  type RefusalReason,
  resolveDropIntent,
  type Schedule,
} from './drop-intents'

// The calendar's part in the drags of the window: it takes pages of the tree. Its grid draws its
// own cells, so that it finds the slot under the pointer by itself.

export interface CalendarDropAdapter {
  // The slot's zone.
  hitTest(x: number, y: number): DropZoneId | null
  // Its visible part, in the window.
  slotBox(zoneId: DropZoneId): { left: number; top: number; right: number; bottom: number } | null
  updateAutoScroll(x: number, y: number, rerun?: () => void): void
  stopAutoScroll(): void
  dispose(): void
}

export function calendarSurface(
  adapter: CalendarDropAdapter,
  schedule: (intent: Schedule) => unknown,
): DragSurface {
  return {
    hitTest({ kind }, { x, y }) {
      // Other kinds never reach the adapter: they find no slot here, nor do they scroll the grid.
      const hoveredZoneId = kind === 'note' ? adapter.hitTest(x, y) : null
      return hoveredZoneId ? { hoveredZoneId, insertIndex: 0, band: null } : null
    },
    take: (drop, item) => offerSlot(drop, item, schedule),
    autoScroll: {
      update({ kind }, { x, y }, rerun) {
        if (kind === 'note') adapter.updateAutoScroll(x, y, rerun)
      },
      stop: adapter.stopAutoScroll,
    },
  }
}

const REASON_KEYS: Record<RefusalReason, MessageKey> = {
  foreignProjectCalendar: 'dnd.reasonForeignProjectCalendar',
  recurringSchedule: 'dnd.reasonRecurringSchedule',
  factsLoading: 'dnd.reasonFactsLoading',
}

function offerSlot(
  { source, hoveredZoneId }: DragCommitBase,
  item: DropIntentItemFacts | null,
  schedule: (intent: Schedule) => unknown,
): DropOffer {
  // Read afresh for each offer: this is no hook, so it can't subscribe to the stores.
  const { currentProjectId: scopeProjectId } = useAppStore.getState()
  const { projects } = useProjectsStore.getState()
  const project = projects.find(({ id }) => id === scopeProjectId)?.name ?? ''
  const verdict = resolveDropIntent({
    sourceKind: source.kind,
    sourceId: source.id,
    item,
    zone: classifyCrossSurfaceZone(hoveredZoneId, []),
    scopeProjectId,
  })
  return verdict.kind === 'intent'
    ? {
        commit: () => schedule(verdict.intent),
        caption: (t, locale) => buildIntentCaption(verdict.intent, t, locale),
      }
    : {
        commit: null,
        // The null commit is what refuses the drop; a refusal without a reason merely has no
        // caption.
        caption: t => verdict.reasonKey && t(REASON_KEYS[verdict.reasonKey], { project }),
      }
}
