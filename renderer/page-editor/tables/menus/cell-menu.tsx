/*
 * Draws the items of a table cell's context menu and ties each to a command on the pressed cell.
 * The target comes from the props until the document changes, and from then on from the caret.
 * Commands that work on the selection first make sure that it covers the pressed cell, while
 * autofit, number format, copying and export are handed positions instead. The colour row reports
 * its picks upwards, and a pick that is part of a gesture leaves the menu open.
 */
import {
  Ban,
  Columns3,
  MoveHorizontal,
  Pipette,
  Rows3,
  TableCellsMerge,
  TableCellsSplit,
} from 'lucide-react'
import { CellSelection, cellAround } from 'prosemirror-tables'
import { useState, useSyncExternalStore } from 'react'
import type { MessageKey } from '../../../../shared/messages'
import { MenuSeparator, Tip, useT } from '../../../ui'
import { SCROLL_SUPPRESS_TR } from '../../core/transaction-metas'
import type { EditorSession } from '../../editor/editor-session'
import { OwnColorInput } from '../../toolbar/own-color-input'
import { autofitColumnAtCell } from '../chrome/column-autofit'
import {
  execSetCellBackground,
  execToggleColumnNumberFormat,
  isColumnNumberFormatAtCell,
  visibleCells,
} from '../commands/feature-commands'
import {
  execDeleteTable,
  execMergeCells,
  execSelectColumn,
  execSelectRow,
  execSplitCell,
  runTableToolbarCommand,
  selectInsideCell,
} from '../commands/structure-commands'
import { copyTableAs, exportTableXlsx } from '../commands/table-actions'
import { type TableEditor, tableAround } from '../contents/table-place'
import { COLUMN_ACTIONS, type LineAction, rowActions, TABLE_FORMATS } from './common-actions'
import { MenuCheck, TableMenuItem } from './menu-parts'

// As they stand in pages: faint enough for both themes.
const CELL_BG_COLORS: readonly { css: string; label: MessageKey }[] = [
  { css: 'rgba(250, 204, 21, 0.18)', label: 'tableMenu.bgYellow' },
  { css: 'rgba(74, 222, 128, 0.16)', label: 'tableMenu.bgGreen' },
  { css: 'rgba(56, 189, 248, 0.16)', label: 'tableMenu.bgBlue' },
  { css: 'rgba(244, 114, 182, 0.16)', label: 'tableMenu.bgPink' },
  { css: 'rgba(148, 163, 184, 0.18)', label: 'tableMenu.bgGray' },
]

interface CellMenuProps {
  session: EditorSession
  tablePos: number
  /**
   * Null when no cell is known: the items that need a position are then left out, and the commands
   * act on the selection as it is.
   */
  cellPos: number | null
  canMerge: boolean
  canSplit: boolean
  sortActive: boolean
  onClose(): void
}

// In the context menu of a cell.
export function NoteTableMenuItems(props: CellMenuProps) {
  const { session, canMerge, canSplit, sortActive, onClose } = props
  const { view } = session
  // Taken from the hook and not from the props, whose positions are those of the moment the menu
  // was opened.
  const { tablePos, cellPos } = usePressedCell(props)
  const t = useT()
  // What is done is done to the cell that was pressed, wherever the caret is.
  const run = (command: (editor: TableEditor, tablePos: number) => boolean) => () => {
    // A press inside a selection of several cells keeps it, so the command covers all of them. A
    // press outside it moves the selection into the pressed cell first, since the command works
    // from the selection.
    const isSelected = visibleCells(view.state).some(({ pos }) => pos === cellPos)
    if (cellPos !== null && !isSelected) selectInsideCell(view, cellPos)
    runTableToolbarCommand(view, tablePos, command)
    onClose()
  }
  // With several selected, it is the one that was pressed.
  const selectLine = (command: (editor: TableEditor) => boolean) =>
    run(editor => {
      const { doc, tr } = editor.state
      // Narrows a selection of several cells, which `run` has kept, to the pressed one. It is
      // dispatched before the command is called, so that the row or column is worked out from this
      // cell alone.
      if (cellPos !== null) {
        const cell = tr.setSelection(CellSelection.create(doc, cellPos))
        editor.dispatch(cell.setMeta(SCROLL_SUPPRESS_TR, true))
      }
      return command(editor)
    })
  // For actions that get their positions as arguments and so leave the selection alone. The menu
  // closes before the action starts, the reverse of `run`.
  const closeAnd = (action: () => unknown) => () => {
    onClose()
    action()
  }
  // The message key serves as the React key too, so it has to be unique within its list.
  const lineItem = ({ icon, row, isOff, run: command }: LineAction) => (
    <TableMenuItem key={row} icon={icon} label={t(row)} disabled={isOff} onClick={run(command)} />
  )
  return (
    <>
      {rowActions(sortActive).map(lineItem)}
      <MenuSeparator />
      {COLUMN_ACTIONS.map(lineItem)}
      {cellPos !== null && (
        <>
          <TableMenuItem
            icon={MoveHorizontal}
            label={t('tableMenu.autofitCol')}
            onClick={closeAnd(() => autofitColumnAtCell(view, cellPos, 'first'))}
          />
          <MenuSeparator />
          <TableMenuItem
            label={t('tableMenu.numberFormat')}
            onClick={closeAnd(() => execToggleColumnNumberFormat(view, cellPos, tablePos))}
          >
            <MenuCheck isOn={isColumnNumberFormatAtCell(view.state.doc, tablePos, cellPos)} />
          </TableMenuItem>
        </>
      )}
      <MenuSeparator />
      <TableMenuItem
        icon={Rows3}
        label={t('tableMenu.selectRow')}
        onClick={selectLine(execSelectRow)}
      />
      <TableMenuItem
        icon={Columns3}
        label={t('tableMenu.selectCol')}
        onClick={selectLine(execSelectColumn)}
      />
      <MenuSeparator />
      <CellBackground
        onPick={(color, gesture) => {
          // The same rule as in `run`, written out here because the gesture has to reach the
          // command and decides whether the menu closes. On the later colours of a gesture the
          // cell is already selected, and the selection stays put.
          const isSelected = visibleCells(view.state).some(({ pos }) => pos === cellPos)
          if (cellPos !== null && !isSelected) selectInsideCell(view, cellPos)
          execSetCellBackground(view, color, gesture)
          // A swatch or the clear button comes without a gesture and closes the menu. With one the
          // menu stays, as closing it would remove the colour input in the middle of picking.
          if (!gesture) onClose()
        }}
      />
      <MenuSeparator />
      {TABLE_FORMATS.map(({ format, row }) => (
        <TableMenuItem
          key={format}
          label={t(row)}
          onClick={closeAnd(() => copyTableAs(session, format, tablePos))}
        />
      ))}
      <TableMenuItem
        label={t('tableMenu.exportXlsx')}
        onClick={closeAnd(() => exportTableXlsx(session, tablePos))}
      />
      <MenuSeparator />
      <TableMenuItem
        icon={canSplit ? TableCellsSplit : TableCellsMerge}
        label={t(canSplit ? 'tableMenu.splitCell' : 'tableMenu.mergeCells')}
        disabled={!canSplit && !canMerge}
        onClick={run(canSplit ? execSplitCell : execMergeCells)}
      />
      <MenuSeparator />
      <TableMenuItem danger label={t('tableMenu.deleteTable')} onClick={run(execDeleteTable)} />
    </>
  )
}

// Another window can change the page while the menu is open: the caret went along with the cell.
function usePressedCell(pressed: CellMenuProps): Pick<CellMenuProps, 'tablePos' | 'cellPos'> {
  const { subscribe, view } = pressed.session
  // Subscribing to the document redraws the menu when it is replaced; a mere move of the caret
  // gives the same object and draws nothing.
  const doc = useSyncExternalStore(subscribe, () => view.state.doc)
  // State keeps its first value, so this remains the document that the pressed positions were
  // measured in.
  const [opened] = useState(doc)
  // Compared by identity, as a ProseMirror document is never changed in place. While it is the
  // same, the pressed positions are exact and the caret may be elsewhere. After a change they may
  // point at another cell, so the caret's cell is looked up. This relies on the caret having been
  // in the pressed cell when the change came.
  const $cell = doc === opened ? null : cellAround(view.state.selection.$head)
  const table = $cell && tableAround($cell)
  // When the caret is in no table, the pressed positions are all there is to go by.
  return table ? { tablePos: table.tablePos, cellPos: $cell.pos } : pressed
}

interface CellBackgroundProps {
  // With a gesture more colours may follow, and all of them are undone in one.
  onPick(color: string | null, gesture?: string): void
}

function CellBackground({ onPick }: CellBackgroundProps) {
  const t = useT()
  // Only the starting colour of the input and its swatch: it isn't read from the cell, and nothing
  // is applied until one is picked.
  const [own, setOwn] = useState('#facc15')
  const swatch =
    'grid size-6 place-items-center rounded-sm border border-surface-border outline-accent data-kbd-active:outline-2'
  return (
    <div className="flex items-center gap-1 px-2 py-1">
      <span className="grow text-chrome-xs text-subtle">{t('tableMenu.cellBg')}</span>
      {CELL_BG_COLORS.map(({ css, label }) => (
        <Tip key={css} content={t(label)}>
          <button
            type="button"
            role="menuitem"
            aria-label={t(label)}
            className={swatch}
            style={{ background: css }}
            onClick={() => onPick(css)}
          />
        </Tip>
      ))}
      <Tip content={t('tableMenu.customBg')}>
        <span className={`${swatch} relative`} style={{ background: own }}>
          <Pipette aria-hidden size={11} color="#000000b3" />
          <OwnColorInput
            value={own}
            label={t('tableMenu.customBg')}
            onPick={(color, gesture) => {
              // The swatch follows every colour of a gesture, and the gesture is passed on
              // unchanged so that the steps can be tied together.
              setOwn(color)
              onPick(color, gesture)
            }}
          />
        </span>
      </Tip>
      <Tip content={t('tableMenu.clearBg')}>
        <button
          type="button"
          role="menuitem"
          aria-label={t('tableMenu.clearBg')}
          className={swatch}
          onClick={() => onPick(null)}
        >
          <Ban aria-hidden size={13} className="text-subtle" />
        </button>
      </Tip>
    </div>
  )
}
