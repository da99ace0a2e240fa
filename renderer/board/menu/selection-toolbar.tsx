/*
 * Shows a floating toolbar while at least two selected cards are on the board, and applies one
 * action to all of them. Completing, priority and labels go through a shared runner that locks the
 * buttons during the call and clears the selection on success. Archiving and deleting are handed
 * to a question instead, which is told to clear the selection. The priority and label controls
 * first work out what the cards have in common, so that a mixed state can be shown as such.
 */
import { Archive, CircleCheck, Tag, Trash2, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { bulkActions, getBulkLabelState, PriorityControl } from '../../item-panel'
import { useAppStore } from '../../shell'
import {
  Button,
  cn,
  FLOATING_CLASS,
  ICON_MD,
  ICON_SM,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  MENU_SELECTED_CLASS,
  Popover,
  Tip,
  useT,
  useToastInsetRef,
} from '../../ui'
import { askBoard } from '../board-questions'
import { boardCommands, useBoardStore } from '../board-store'
import { labelPaletteOfAll } from '../label-palette'
import { useBoard } from '../use-board-view-model'

// For two cards and more: what can be done with all of them.
export function KanbanSelectionToolbar() {
  const t = useT()
  const { boardTasks } = useBoard()
  const selectedIds = useBoardStore(state => state.selection.ids)
  const priorities = useAppStore(state => state.priorities)
  const [isBusy, setBusy] = useState(false)
  const inset = useToastInsetRef()
  // With fewer than two ids there is nothing to look up, and the board is not searched.
  const items = selectedIds.size > 1 ? boardTasks.filter(item => selectedIds.has(item.id)) : []
  // Counted again after the lookup, because a selected id need not belong to a card on this board:
  // three ids of which one is found show no toolbar. The return must stay below all hooks, which
  // have to run in every render.
  if (items.length < 2) return null

  const palette = labelPaletteOfAll(items)
  // One entry means that all cards share a priority, and it is shown as the value. High and low
  // together make two entries, and the control then gets null. Cards that all lack a priority also
  // make one entry.
  const common = new Set(items.map(item => item.priority))

  // Shared by the actions that change cards directly. They must resolve to true when done; on
  // false the buttons are freed again and the selection stays, so the same cards can be tried once
  // more.
  async function run(action: () => Promise<boolean>, clears = true) {
    setBusy(true)
    const isDone = await action()
    setBusy(false)
    if (isDone && clears) boardCommands.clearSelection()
  }

  // Pointer presses stop at the toolbar, so handlers on the elements around it do not take them
  // for presses of their own. The label button is locked for an empty palette as well as during a
  // call.
  return (
    <div
      ref={inset}
      role="toolbar"
      aria-label={t('boardSel.toolbarAria')}
      data-kanban-selection-toolbar
      className={cn(
        FLOATING_CLASS,
        'fixed bottom-6 left-1/2 z-50 flex min-h-10 w-max max-w-[calc(100vw-2rem)] -translate-x-1/2 flex-wrap items-center gap-0.5 px-1.5 text-chrome-xs *:shrink-0',
      )}
      onPointerDown={event => event.stopPropagation()}
    >
      <span className="px-2 tabular-nums">{t('boardSel.selected', { count: items.length })}</span>
      <Divider />
      <ToolButton
        tip={t('boardSel.completeAll')}
        disabled={isBusy}
        onClick={() => run(() => bulkActions.complete(items))}
      >
        <CircleCheck aria-hidden size={ICON_MD} />
        {t('boardSel.doneBtn')}
      </ToolButton>
      <PriorityControl
        trigger="icon"
        value={common.size === 1 ? (items[0]?.priority ?? null) : null}
        priorities={priorities}
        onChange={priority => void run(() => bulkActions.setPriority(items, priority))}
      />
      <Popover
        label={t('boardSel.labelsFor')}
        contentClassName="max-h-80 w-56"
        trigger={
          <Button size="sm" disabled={isBusy || palette.length === 0} title={t('boardSel.labels')}>
            <Tag aria-hidden size={ICON_MD} />
            {t('boardSel.labels')}
          </Button>
        }
      >
        {palette.length === 0 && (
          <p className={cn(MENU_NOTE_CLASS, 'px-2 py-1')}>{t('boardSel.noLabels')}</p>
        )}
        {palette.map(label => {
          // Says whether all, some or none of the cards carry the label. The same value picks the
          // hint, the marking and what the toggle does, so the hint cannot differ from the state
          // that the click acts on.
          const state = getBulkLabelState(items, label.name)
          return (
            <Tip key={label.name} content={t(LABEL_HINTS[state])}>
              <button
                type="button"
                disabled={isBusy}
                className={cn(MENU_ITEM_CLASS, state !== 'none' && MENU_SELECTED_CLASS)}
                onClick={() => run(() => bulkActions.toggleLabel(items, label, state))}
              >
                <span
                  aria-hidden
                  className={cn(
                    'size-2 shrink-0 rounded-full',
                    state === 'some' && 'ring-2 ring-accent',
                  )}
                  style={{ backgroundColor: label.color }}
                />
                <span className="grow truncate">{label.name}</span>
                {state === 'some' && (
                  <span className={MENU_NOTE_CLASS}>{t('boardSel.partial')}</span>
                )}
              </button>
            </Tip>
          )
        })}
      </Popover>
      <ToolButton
        tip={t('boardSel.archiveSelected')}
        disabled={isBusy}
        onClick={() => askBoard('archive', items, { clearsSelection: true })}
      >
        <Archive aria-hidden size={ICON_MD} />
        {t('boardSel.archive')}
      </ToolButton>
      <ToolButton
        tip={t('boardSel.deleteSelected')}
        disabled={isBusy}
        className="text-danger hover:text-danger"
        onClick={() => askBoard('delete', items, { clearsSelection: true })}
      >
        <Trash2 aria-hidden size={ICON_MD} />
        {t('boardSel.delete')}
      </ToolButton>
      <Divider />
      <ToolButton
        tip={t('boardSel.clearSelection')}
        disabled={isBusy}
        onClick={boardCommands.clearSelection}
      >
        <X aria-label={t('boardSel.clearSelection')} size={ICON_SM} />
      </ToolButton>
    </div>
  )
}

/**
 * What a click will do in each state: a label that only some cards have is added to the others,
 * and is removed only when all have it. The literal types let the values pass as message keys.
 */
const LABEL_HINTS = {
  all: 'boardSel.removeAll',
  some: 'boardSel.addSome',
  none: 'boardSel.addNone',
} as const

function ToolButton(props: {
  tip: string
  disabled: boolean
  className?: string
  /**
   * May return a promise or nothing; the button discards the result, so the handler has to deal
   * with the outcome itself.
   */
  onClick(): unknown
  children: ReactNode
}) {
  // The class is passed on only when there is one, so the button never receives the property with
  // the value undefined.
  const { tip, disabled, className, onClick, children } = props
  return (
    <Tip content={tip}>
      <Button
        size="sm"
        disabled={disabled}
        {...(className && { className })}
        onClick={() => void onClick()}
      >
        {children}
      </Button>
    </Tip>
  )
}

/**
 * Only for the eye, and hidden from screen readers.
 */
function Divider() {
  return <span aria-hidden className="mx-1 h-4 w-px bg-border-strong" />
}
