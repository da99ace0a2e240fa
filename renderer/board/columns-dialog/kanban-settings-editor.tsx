/*
 * Draws the space's columns as rows that can be renamed, restyled, moved or deleted, with a
 * checkbox when a project is given. The columns come from the app store and are not copied into
 * local state: a change is built as a full new list and handed to editColumns, which saves it or
 * asks first. The rows then follow the store. Local state holds what is open (a looks panel, a
 * name field, a menu) and the text of the limit field. What a project leaves out comes in from
 * outside as the selection.
 */
import { Ellipsis, Plus } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import {
  KANBAN_COLUMN_LABEL_MAX_LENGTH,
  type KanbanColumn,
  normalizeKanbanColumnWipLimit,
  updateKanbanColumnLabel,
  updateKanbanColumnWipLimit,
} from '../../../shared/board/columns'
import { getStatusIconName } from '../../items'
import { ProjectColorPicker } from '../../projects'
import { useAppStore } from '../../shell'
import {
  Button,
  Checkbox,
  cn,
  DynamicIcon,
  ICON_MD,
  ICON_SM,
  IconPicker,
  InlineRename,
  Input,
  isFocusByKey,
  MENU_DANGER_CLASS,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  Popover,
  Tip,
  useT,
} from '../../ui'
import { toggleColumnSelected } from '../column-selection'
import { buildColumnReorderResult } from '../drag/board-drag-commit'
import { addColumn, editColumns, MAX_COLUMNS, type ProjectSelection } from './column-edits'

interface KanbanSettingsEditorProps {
  // Null: the whole space.
  projectId: string | null
  /**
   * When null, no row gets a checkbox and no row counts as left out, even if a project id is
   * given.
   */
  selection: ProjectSelection | null
}

// The columns of the space, a row each.
export function KanbanSettingsEditor({ projectId, selection }: KanbanSettingsEditorProps) {
  const t = useT()
  const { columns } = useAppStore(state => state.kanban)
  // One id for the whole list, so opening the looks of one column closes those of another.
  const [styledId, setStyledId] = useState<string | null>(null)
  // Kept so that the row of a column just added mounts with its name field open.
  const [newId, setNewId] = useState<string | null>(null)
  // A fail-safe selection leaves nothing out here, so no row is dimmed then, even where isIn
  // answers false for it.
  const isOut = (id: string) => selection !== null && !selection.isIn(id) && !selection.isFailSafe
  // What counts as done is the last column that is not left out, which need not be the last of the
  // space. With A, B, C, D and a project that shows A, B and C, the badge stands on C.
  const doneId = columns.filter(column => !isOut(column.id)).at(-1)?.id
  return (
    <div className="flex flex-col gap-0.5">
      {columns.map((column, index) => (
        <div key={column.id}>
          <ColumnRow
            column={column}
            index={index}
            isDone={column.id === doneId}
            isOut={isOut(column.id)}
            isStyled={styledId === column.id}
            isNew={column.id === newId}
            onStyle={() => setStyledId(styledId === column.id ? null : column.id)}
          >
            {projectId && selection && (
              <ProjectCheckbox projectId={projectId} column={column} selection={selection} />
            )}
          </ColumnRow>
          {styledId === column.id && <ColumnLooks column={column} />}
        </div>
      ))}
      <Button
        size="sm"
        className="mt-1 self-start"
        disabled={columns.length >= MAX_COLUMNS}
        onClick={() => {
          // Counted from the present length: with three columns n is 4.
          const name = t('kanbanSettings.columnN', { n: columns.length + 1 })
          // The id comes back at once, though editColumns may still be asking the user. If the
          // column is never stored, no row matches the id and nothing opens.
          setNewId(addColumn(name, projectId))
        }}
      >
        <Plus aria-hidden size={ICON_SM} />
        {t('kanbanSettings.addColumn')}
      </Button>
    </div>
  )
}

// Whether the column takes part in the project's board.
export function ProjectCheckbox(props: {
  projectId: string
  column: KanbanColumn
  selection: ProjectSelection
  // Which of several projects.
  projectName?: string
}) {
  // Serves a single project's rows as well as a view of several projects. With projectName the
  // spoken label names the project, as the same column then has more than one box.
  const { projectId, column, selection, projectName } = props
  const t = useT()
  // An empty stored selection means that nothing is narrowed, so the boxes are ticked without any
  // id being stored.
  const isIn = selection.isIn(column.id)
  // Blocks a ticked box where one column is left on the board. An unticked one stays free, so
  // another column can still be brought in, after which the first is no longer blocked.
  const isBlocked = selection.isBlocked(column.id)
  const label = kanbanColumnLabel(column, t)
  // The tip tells what a press would do, not the present state. When blocked, it gives the reason
  // instead.
  const tip = isIn ? 'board.hideColumnInProject' : 'board.showColumnInProject'
  return (
    <Tip content={t(isBlocked ? 'board.lastVisibleColumn' : tip)} wrapDisabled={isBlocked}>
      <Checkbox
        aria-label={
          projectName ? `${label} — ${projectName}` : `${t('board.columnUseInProject')} — ${label}`
        }
        checked={isIn}
        disabled={isBlocked}
        onChange={() => toggleColumnSelected(projectId, column.id, isIn)}
      />
    </Tip>
  )
}

/**
 * What depends on the whole list, such as isDone and isOut, is worked out by the parent and passed
 * in. The row decides nothing about other columns.
 */
interface ColumnRowProps {
  column: KanbanColumn
  /**
   * The place in the full set, left-out columns included. Moves and the disabled ends of the menu
   * count by it.
   */
  index: number
  isDone: boolean
  isOut: boolean
  isStyled: boolean
  // The name of a new column is what one types next.
  isNew: boolean
  onStyle(): void
  /**
   * Drawn first in the row: the project's checkbox, or nothing when the whole space is edited.
   */
  children: ReactNode
}

function ColumnRow(props: ColumnRowProps) {
  const { column, index, isDone, isOut, isStyled, isNew, onStyle, children } = props
  const t = useT()
  const { columns } = useAppStore(state => state.kanban)
  // isNew is read once, when the row mounts. Turning true later would not open the field, so the
  // parent must know the new id by the time the row appears.
  const [isNaming, setNaming] = useState(isNew)
  const [isMenuOpen, setMenuOpen] = useState(false)
  const menuButton = useRef<HTMLButtonElement>(null)

  // Ends a commit and a cancel alike. The focus waits a frame because setNaming takes effect with
  // the next render, and until then the name field is still there.
  function endNaming() {
    setNaming(false)
    // A press elsewhere has ended it, too.
    if (isFocusByKey) requestAnimationFrame(() => menuButton.current?.focus())
  }

  // Places count in the full set. In a set of four, the row at index 1 asks for 0 to go up, 2 to
  // go down and 4, past the last index, to become done. Making done is disabled for a left-out
  // column, since doneId would skip it even at the end. Without a result nothing is saved.
  function moveTo(place: number) {
    const moved = buildColumnReorderResult(columns, index, place)
    if (moved) editColumns({ columns: moved })
  }

  // Builds one entry of the row's menu. The entries are plain buttons and the popover is
  // controlled by isMenuOpen, so each entry has to close the menu itself.
  const action = (text: string, run: () => void, isDisabled = false, isDanger = false) => (
    <button
      type="button"
      className={cn(MENU_ITEM_CLASS, isDanger && MENU_DANGER_CLASS)}
      disabled={isDisabled}
      onClick={() => {
        setMenuOpen(false)
        run()
      }}
    >
      {text}
    </button>
  )

  return (
    <div className={cn('flex h-9 items-center gap-2', isOut && 'opacity-60')}>
      {children}
      <button
        type="button"
        aria-label={t('kanbanSettings.appearanceChip')}
        aria-expanded={isStyled}
        className="grid size-7 shrink-0 place-items-center rounded-sm border border-surface-border border-l-3 bg-raised hover:border-y-border-control hover:border-r-border-control"
        style={{ borderLeftColor: column.color }}
        onClick={onStyle}
      >
        <DynamicIcon
          aria-hidden
          name={getStatusIconName(column.id, columns)}
          size={ICON_SM}
          color={column.color}
        />
      </button>
      <InlineRename
        className="min-w-0 truncate"
        value={column.label}
        displayValue={kanbanColumnLabel(column, t)}
        editing={isNaming}
        maxLength={KANBAN_COLUMN_LABEL_MAX_LENGTH}
        ariaLabel={t('kanbanSettings.columnNameAria')}
        onStartEdit={() => setNaming(true)}
        onCancel={endNaming}
        onCommit={label => {
          // Not awaited: the field closes at once, whether the save goes through or not, and the
          // row shows the label that the store holds.
          editColumns(updateKanbanColumnLabel({ columns }, column.id, label))
          endNaming()
        }}
      />
      {isDone && (
        <span className="shrink-0 rounded-sm bg-success-tint px-1.5 text-compact text-success">
          {t('kanbanSettings.doneColumn')}
        </span>
      )}
      <span className="ml-auto">
        <Popover
          open={isMenuOpen}
          onOpenChange={setMenuOpen}
          align="right"
          label={t('kanbanSettings.rowMenu')}
          contentClassName="w-60"
          trigger={
            <Button ref={menuButton} size="xs">
              <Ellipsis aria-hidden size={ICON_MD} />
            </Button>
          }
        >
          {action(t('kanbanSettings.rename'), () => setNaming(true))}
          {action(t('kanbanSettings.appearance'), onStyle)}
          {action(t('kanbanSettings.moveUp'), () => moveTo(index - 1), index === 0)}
          {action(
            t('kanbanSettings.moveDown'),
            () => moveTo(index + 1),
            index === columns.length - 1,
          )}
          {action(t('kanbanSettings.makeDone'), () => moveTo(columns.length), isDone || isOut)}
          {isOut && !isDone && (
            <p className={cn(MENU_NOTE_CLASS, 'px-2 pb-1')}>
              {t('kanbanSettings.makeDoneHiddenReason')}
            </p>
          )}
          {action(
            t('kanbanSettings.deleteColumnEllipsis'),
            () => editColumns({ columns: columns.filter(each => each.id !== column.id) }),
            columns.length <= 1,
            true,
          )}
        </Popover>
      </span>
    </div>
  )
}

/**
 * The panel below a row. There is no save button: each change of colour, icon or limit goes to
 * editColumns right away.
 */
function ColumnLooks({ column }: { column: KanbanColumn }) {
  const t = useT()
  const { columns } = useAppStore(state => state.kanban)
  // The text as typed, apart from the stored number, so that the field can be empty or half typed
  // while the normalized limit is saved. It is taken from the column once, when the panel opens.
  const [limit, setLimit] = useState(String(column.wipLimit ?? ''))
  // Replaces the one column and keeps the order and the other columns as they are. Clearing the
  // icon drops the key from the column rather than storing an empty value.
  const change = (looks: (column: KanbanColumn) => KanbanColumn) =>
    editColumns({ columns: columns.map(each => (each.id === column.id ? looks(each) : each)) })
  return (
    <div className="mb-2 ml-9 flex flex-col gap-3 rounded-md border border-surface-border p-3">
      <Captioned caption={t('kanbanSettings.color')}>
        <ProjectColorPicker
          compact
          value={column.color}
          onChange={color => change(each => ({ ...each, color }))}
        />
      </Captioned>
      <Captioned caption={t('kanbanSettings.icon')}>
        <IconPicker
          size="sm"
          color={column.color}
          value={getStatusIconName(column.id, columns)}
          onChange={icon => change(({ icon: _old, ...each }) => (icon ? { ...each, icon } : each))}
        />
      </Captioned>
      <Captioned caption={t('kanbanSettings.wipLimit')}>
        <Input
          type="number"
          inputSize="sm"
          className="w-28"
          min={1}
          max={999}
          aria-label={t('kanbanSettings.wipLimit')}
          placeholder={t('kanbanSettings.noLimit')}
          value={limit}
          onChange={event => {
            setLimit(event.target.value)
            // An emptied field gives NaN here, and min and max do not stop anyone from typing
            // 5000, so the raw number must pass the normalizer before it is stored.
            const next = normalizeKanbanColumnWipLimit(event.target.valueAsNumber)
            editColumns(updateKanbanColumnWipLimit({ columns }, column.id, next))
          }}
        />
        <p className="text-chrome-xs text-subtle">{t('kanbanSettings.wipHint')}</p>
      </Captioned>
    </div>
  )
}

/**
 * The caption is a plain span and not a label element, so it does not name the control inside. A
 * control needs its own aria-label, as the limit field has.
 */
function Captioned({ caption, children }: { caption: string; children: ReactNode }) {
  return (
    <div className="flex flex-col items-start gap-1">
      <span className="text-compact text-subtle">{caption}</span>
      {children}
    </div>
  )
}
