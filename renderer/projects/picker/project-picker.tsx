/*
 * Asks the user for a project in a floating panel and hands the answer to the picker store, which
 * resolves the promise of whoever asked. The host mounts the panel while the store is open, and a
 * press outside closes it. Inside, the projects of the active space become rows, the search
 * narrows them, and the list shows them in groups. Search text and highlighted index live in the
 * question, since the keyboard is handled in its field, while the list only draws them and reports
 * clicks.
 */
import { Plus } from 'lucide-react'
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import type { ItemType, ProjectFolder } from '../../../shared/records'
import { useAppStore } from '../../shell'
import {
  cn,
  FLOATING_CLASS,
  ICON_SM,
  Input,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  MenuSeparator,
  SectionLabel,
  useFocusTrap,
  useScreenOverlayEntry,
  useT,
} from '../../ui'
import { projectActions } from '../actions/project-actions'
import { ProjectBullet } from '../project-bullet'
import { useProjectsStore } from '../projects-store'
import { NO_FOLDERS, useTreeStore } from '../tree/tree-store'
import { type PickerRequest, usePickerStore } from './picker-store'
import {
  buildPickerProjects,
  filterPickerProjects,
  groupPickerProjects,
  type PickerProjectRow,
} from './project-picker-rows'

// Where the question appears: near the top, over whatever is open.
export function ProjectPickerHost() {
  // Closing unmounts the panel with all its state and listeners. A request that overtakes an open
  // one leaves it mounted, which is why the question below needs a key.
  const isOpen = usePickerStore(state => state.open)
  return (
    isOpen && (
      <div className="fixed top-9 left-1/2 z-300 w-72 -translate-x-1/2">
        <ProjectPickerPanel />
      </div>
    )
  )
}

// Asks which project a new item belongs to. Who asked waits for the answer.
function ProjectPickerPanel() {
  const request = usePickerStore(state => state.request)
  // The hooks get this flag instead of being skipped, because React needs the same hooks in each
  // render. The early return for a missing request therefore comes after them.
  const isOpen = request !== null
  const panel = useFocusTrap<HTMLDivElement>(isOpen)
  useScreenOverlayEntry(isOpen)

  // "pointerdown": the drag engine holds back the mouse press that would follow.
  useEffect(() => {
    if (!isOpen) return
    const press = (event: PointerEvent) => {
      // The panel counts as inside too, as "contains" is true for the node itself. A target that
      // isn't a Node is taken as outside.
      const isInside = event.target instanceof Node && panel.current?.contains(event.target)
      // Whoever asked gets null.
      if (!isInside) usePickerStore.getState().closePicker()
    }
    // Listens in the capture phase, so an element that stops the event on its way up can't hide
    // the press. Removal must pass the same flag, or the listener would stay.
    document.addEventListener('pointerdown', press, true)
    return () => document.removeEventListener('pointerdown', press, true)
  }, [isOpen, panel])

  if (!request) return null
  const { itemType, allowedProjectIds, workspaceFolderId } = request
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps its presses to itself
    <div
      ref={panel}
      className={cn(FLOATING_CLASS, 'zelkora-menu-in absolute inset-x-0 top-1 p-2')}
      onMouseDown={event => event.stopPropagation()}
    >
      <Question
        // Another question starts with an empty search.
        key={JSON.stringify([itemType, allowedProjectIds, workspaceFolderId])}
        request={request}
      />
    </div>
  )
}

/**
 * Links the search field to the list it controls, so both must use the same id.
 */
const LIST_ID = 'project-picker-list'

/**
 * The Record type makes the compiler ask for a word when an item type is added.
 */
const TYPE_WORDS: Record<ItemType, MessageKey> = {
  note: 'projectPicker.typeNote',
  diagram: 'projectPicker.typeDiagram',
  task: 'projectPicker.typeTask',
}

/**
 * The focus stays in the search field all the time. The arrow keys only move an index, and
 * aria-activedescendant tells screen readers which option it means.
 */
function Question({ request }: { request: PickerRequest }) {
  const t = useT()
  // The shared constant stands in until the tree is loaded. A new empty array at each call would
  // look like a change to the store hook and to the memos that depend on it.
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)
  // Read without subscribing: the store's updates only replace "open" and "request", so these
  // functions stay the same.
  const { closePicker, pick } = usePickerStore.getState()
  const [query, setQuery] = useState('')
  // Indexes the filtered rows, not all of them. At -1 nothing is highlighted and Enter picks
  // nothing.
  const [selectedIndex, setSelectedIndex] = useState(-1)
  const field = useRef<HTMLInputElement>(null)
  const allRows = usePickerRows(request.allowedProjectIds, folders)
  const rows = useMemo(() => filterPickerProjects(allRows, query), [allRows, query])
  const selected = rows[selectedIndex]

  // After whatever the click that asked still does with the focus.
  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus())
    return () => clearTimeout(timer)
  }, [])

  // Enter picks the highlighted row, and Shift+Enter also asks to switch to that project. A click
  // passes only the id, so it doesn't switch.
  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to it.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') closePicker()
    else if (event.key === 'ArrowDown') {
      // Stops at the last row instead of wrapping: with three rows the index goes -1, 0, 1, 2, 2.
      // With no rows it is min(0, -1) = -1. Going up ends at -1, back in the plain search.
      setSelectedIndex(Math.min(selectedIndex + 1, rows.length - 1))
    } else if (event.key === 'ArrowUp') setSelectedIndex(Math.max(selectedIndex - 1, -1))
    else if (event.key !== 'Enter') return
    else if (selected) pick(selected.id, event.shiftKey)
    // Reached by Escape, the arrows and Enter, even when Enter had nothing to pick. The caret
    // stays where it is, and handlers further up don't act on the same key.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <>
      <h2 className="px-2 pt-0.5 pb-2 font-strong text-chrome-sm">
        {t('projectPicker.heading', { type: t(TYPE_WORDS[request.itemType]) })}
      </h2>
      <Input
        ref={field}
        inputSize="sm"
        autoComplete="off"
        spellCheck={false}
        placeholder={t('projectPicker.searchPlaceholder')}
        aria-label={t('projectPicker.searchPlaceholder')}
        aria-controls={LIST_ID}
        aria-activedescendant={selected && optionId(LIST_ID, selected)}
        value={query}
        onChange={event => {
          setQuery(event.target.value)
          // The old index could mean a different project among the new rows, and Enter would pick
          // it.
          setSelectedIndex(-1)
        }}
        onKeyDown={onKeyDown}
      />
      <ProjectPickerList
        rows={rows}
        selectedIndex={selectedIndex}
        onSelect={id => pick(id)}
        onAddProject={() => {
          // Closing answers the request with null, so the project created next is not taken as the
          // answer.
          closePicker()
          projectActions.openCreateProject()
        }}
      />
    </>
  )
}

// Of the active space. None while it isn't known which projects belong to it.
function usePickerRows(
  allowedProjectIds: readonly string[] | null,
  folders: readonly ProjectFolder[],
): readonly PickerProjectRow[] {
  const projects = useProjectsStore(state => state.projects)
  const spaceProjectIds = useAppStore(state => state.activeSpaceProjectIds)
  return useMemo(() => {
    // While the set of ids is missing, the test gives undefined for each project and the filter
    // drops them all.
    const ofSpace = projects.filter(({ id }) => spaceProjectIds?.has(id))
    // Both limits apply: an allowed project of another space isn't offered.
    return buildPickerProjects(ofSpace, folders, allowedProjectIds)
  }, [projects, spaceProjectIds, folders, allowedProjectIds])
}

export interface ProjectPickerListProps {
  rows: readonly PickerProjectRow[]
  // Counted through all groups. -1: none.
  selectedIndex: number
  onSelect(projectId: string): void
  onAddProject(): void
  listboxId?: string
}

function ProjectPickerList({
  rows,
  selectedIndex,
  onSelect,
  onAddProject,
  listboxId = LIST_ID,
}: ProjectPickerListProps) {
  const t = useT()
  const selected = rows[selectedIndex]
  const selectedId = selected && optionId(listboxId, selected)
  // Runs before the browser paints, so the highlight isn't seen outside the visible part first.
  // "nearest" doesn't scroll when the option is already in view.
  useLayoutEffect(() => {
    if (selectedId) document.getElementById(selectedId)?.scrollIntoView({ block: 'nearest' })
  }, [selectedId])

  // Shared by the empty and the filled list, so a project can be added even when the search finds
  // none.
  const addButton = (
    <button
      type="button"
      className={MENU_ITEM_CLASS}
      onMouseDown={keepFocus}
      onClick={onAddProject}
    >
      <Plus aria-hidden size={ICON_SM} />
      {t('picker.addProject')}
    </button>
  )
  if (rows.length === 0) {
    return (
      <div className="mt-2">
        <p className="px-2 py-1.5 text-chrome-xs text-subtle">{t('picker.empty')}</p>
        {addButton}
      </div>
    )
  }
  return (
    <>
      <div
        id={listboxId}
        role="listbox"
        tabIndex={-1}
        aria-label={t('picker.ariaLabel')}
        className="list-fade mt-1 max-h-65 overflow-y-auto outline-none"
      >
        {groupPickerProjects(rows).map(({ group, rows: members }) => (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
          <div key={group ?? ''} role="group" aria-label={group ?? t('picker.noFolder')}>
            <SectionLabel density="menu" className="truncate px-2" aria-hidden>
              {group ?? t('picker.noFolder')}
            </SectionLabel>
            {members.map(row => (
              <button
                key={row.id}
                type="button"
                role="option"
                id={optionId(listboxId, row)}
                tabIndex={-1}
                aria-selected={row === selected}
                className={cn(MENU_ITEM_CLASS, row === selected && MENU_SELECTED_CLASS)}
                onMouseDown={keepFocus}
                onClick={() => onSelect(row.id)}
              >
                <ProjectBullet color={row.color} />
                <span className="truncate">{row.name}</span>
              </button>
            ))}
          </div>
        ))}
      </div>
      {addButton && (
        <>
          <MenuSeparator className="my-1" />
          {addButton}
        </>
      )}
    </>
  )
}

/**
 * The option, the field's aria-activedescendant and the scrolling above must agree on this id.
 */
function optionId(listboxId: string, row: PickerProjectRow): string {
  return `${listboxId}-option-${row.id}`
}

// The user can go on typing.
function keepFocus(event: { preventDefault(): void }): void {
  // Pressing the mouse would move the focus to the button. The click still follows.
  event.preventDefault()
}
