/*
 * Draws the two controls that a toolbar shows for a table: a menu with the actions on the whole
 * table, and a strip of buttons for merging and splitting cells. Both read the same toolbar state
 * from the session and draw nothing while it has nothing for them. Inside the menu, switches and
 * the row and column buttons run a command and leave the menu open, while copying, exporting,
 * extracting, reapplying the filter and deleting close it first. The menu's commands get the
 * position of the table it was drawn for, whereas the strip's act on the selection in the view.
 */
import {
  ArrowUpDown,
  FunnelX,
  Heading,
  ListFilter,
  ListOrdered,
  Pin,
  Sigma,
  Table2,
  TableCellsMerge,
  TableCellsSplit,
} from 'lucide-react'
import { useState } from 'react'
import { itemById, useItemsStore } from '../../../items'
import { Button, ICON_MD, MenuSeparator, Popover, Tip, useT } from '../../../ui'
import type { EditorSession } from '../../editor/editor-session'
import { MenuTrigger } from '../../toolbar/toolbar-parts'
import {
  execToggleRowNumbers,
  execToggleStickyFirstCol,
  execToggleTableFilter,
  execToggleTableSummary,
  reapplyTableFilter,
} from '../commands/feature-commands'
import {
  execDeleteTable,
  execMergeCells,
  execSplitCell,
  runTableToolbarCommand,
} from '../commands/structure-commands'
import { copyTableAs, exportTableXlsx, extractTableToPage } from '../commands/table-actions'
import { execToggleHeaderRow, execToggleTableSort } from '../contents/row-order'
import type { TableEditor } from '../contents/table-place'
import { type TableToolbarState, useTableToolbarState } from '../contents/table-state'
import { COLUMN_ACTIONS, type LineAction, rowActions, TABLE_FORMATS } from './common-actions'
import { MenuFormatBtn, MenuIconBtn, MenuToggle, TableMenuItem } from './menu-parts'

interface TableMenuProps {
  session: EditorSession
  /**
   * Leaves only the icon on the trigger; the name is still given to Popover as its label.
   */
  compact: boolean
}

// In the toolbar, while the caret is in a table.
export function NoteTableMenu({ session, compact }: TableMenuProps) {
  const t = useT()
  // Null or undefined here means that there is no table to act on. The state is read once and
  // handed to MenuContent, so the check marks and the position that commands aim at come from the
  // same reading.
  const table = useTableToolbarState(session)
  const [isOpen, setOpen] = useState(false)
  // This has to stay below the hooks: React needs them called in the same order on each render,
  // also on those where the caret is outside a table.
  if (!table) return null
  const name = t('noteTableToolbar.table')
  return (
    <Popover
      label={name}
      open={isOpen}
      onOpenChange={setOpen}
      contentClassName="min-w-[260px]"
      trigger={
        <MenuTrigger active={isOpen}>
          <Table2 aria-hidden size={ICON_MD} />
          {!compact && <span className="ml-1">{name}</span>}
        </MenuTrigger>
      }
    >
      {isOpen && <MenuContent session={session} table={table} close={() => setOpen(false)} />}
    </Popover>
  )
}

interface MenuContentProps {
  session: EditorSession
  table: TableToolbarState
  close(): void
}

function MenuContent({ session, table, close }: MenuContentProps) {
  const t = useT()
  // Belongs to the state of this render. The handlers below close over it, so they have to be made
  // anew with each render and not be kept, or they would aim at a place where the table no longer
  // stands after an edit above it.
  const { tablePos } = table
  // Makes a click handler and runs nothing yet. The menu stays open after it, so that several
  // switches can be set in a row, each new state showing in the check marks. What the command
  // returns is dropped.
  const run = (command: (editor: TableEditor, tablePos: number) => boolean) => () => {
    runTableToolbarCommand(session.view, tablePos, command)
  }
  // For actions that end the work in the menu. Closing comes before the action, so whatever the
  // action does with the focus or the page isn't followed by the menu's closing call. It can wrap
  // a handler made by run, as deleting the table does: the handler is then simply the action.
  const closeAnd = (action: () => unknown) => () => {
    close()
    action()
  }
  // While the item is locked, the row for extracting the table is left out altogether, not shown
  // greyed.
  const isLocked = useItemsStore(({ items }) => itemById(items, session.itemId ?? '')?.locked)
  // Says why sorting and filtering are switched off. It is undefined while they can be used: the
  // sort row then shows its own hint, and the filter row, which has none, gets its label from
  // MenuToggle as the tip.
  const mergedHint = table.canUseSortFilter ? undefined : t('noteTableToolbar.mergedCellsHint')
  // Shared by the rows' and the columns' buttons. The translation key of the button is also its
  // React key, so no two actions in one list may have the same one.
  const lineButton = ({ icon, button, isOff, run: command }: LineAction) => (
    <MenuIconBtn
      key={button}
      icon={icon}
      label={t(button)}
      disabled={isOff}
      onClick={run(command)}
    />
  )
  return (
    <>
      <div className="flex items-center">
        <span className="w-20 px-2 text-chrome-xs text-subtle">
          {t('noteTableToolbar.rowLabel')}
        </span>
        {rowActions(table.sortActive).map(lineButton)}
      </div>
      <div className="flex items-center">
        <span className="w-20 px-2 text-chrome-xs text-subtle">
          {t('noteTableToolbar.colLabel')}
        </span>
        {COLUMN_ACTIONS.map(lineButton)}
      </div>
      <MenuSeparator />
      <MenuToggle
        icon={Heading}
        label={t('noteTableToolbar.headerRow')}
        checked={table.hasHeaderRow}
        onClick={run(execToggleHeaderRow)}
      />
      <MenuToggle
        icon={ListOrdered}
        label={t('noteTableToolbar.rowNumbers')}
        checked={table.rowNumbers}
        onClick={run(execToggleRowNumbers)}
      />
      <MenuToggle
        icon={Pin}
        label={t('noteTableToolbar.stickyFirstCol')}
        tip={t('noteTableToolbar.stickyFirstColHint')}
        checked={table.stickyFirstCol}
        onClick={run(execToggleStickyFirstCol)}
      />
      <MenuToggle
        icon={ArrowUpDown}
        label={t('noteTableToolbar.sort')}
        tip={mergedHint ?? t('noteTableToolbar.sortHint')}
        checked={table.sortEnabled}
        disabled={!table.canUseSortFilter}
        onClick={run(execToggleTableSort)}
      />
      <MenuToggle
        icon={ListFilter}
        label={t('noteTableToolbar.filter')}
        tip={mergedHint}
        checked={table.filterEnabled}
        disabled={!table.canUseSortFilter}
        onClick={run(execToggleTableFilter)}
      />
      <MenuToggle
        icon={Sigma}
        label={t('noteTableToolbar.summary')}
        tip={t('noteTableToolbar.summaryHint')}
        checked={table.summaryEnabled}
        onClick={run(execToggleTableSummary)}
      />
      {table.exemptCount > 0 && (
        <TableMenuItem
          icon={FunnelX}
          label={t('noteTableToolbar.reapplyFilter', { count: table.exemptCount })}
          tip={t('noteTableToolbar.reapplyFilterHint')}
          onClick={closeAnd(() => reapplyTableFilter(session.view, tablePos))}
        />
      )}
      <MenuSeparator />
      <div className="flex items-center">
        <span className="grow px-2 text-chrome-xs text-subtle">{t('noteTableToolbar.copyAs')}</span>
        {TABLE_FORMATS.map(({ format, sign, button, hint }) => (
          <MenuFormatBtn
            key={format}
            label={t(sign)}
            name={t(button)}
            tip={t(hint)}
            onClick={closeAnd(() => copyTableAs(session, format, tablePos))}
          />
        ))}
      </div>
      <TableMenuItem
        label={t('noteTableToolbar.exportXlsx')}
        tip={t('noteTableToolbar.exportXlsxHint')}
        onClick={closeAnd(() => exportTableXlsx(session, tablePos))}
      />
      {!isLocked && (
        <TableMenuItem
          label={t('noteTableToolbar.extract')}
          tip={t('noteTableToolbar.extractHint')}
          onClick={closeAnd(() => extractTableToPage(session, tablePos))}
        />
      )}
      <MenuSeparator />
      <TableMenuItem
        danger
        label={t('noteTableToolbar.deleteTable')}
        tip={t('noteTableToolbar.deleteTableHint')}
        onClick={closeAnd(run(execDeleteTable))}
      />
    </>
  )
}

// Beside the toolbar, while selected cells can become one, or one of them several.
export function NoteTableToolbar({ session }: { session: EditorSession }) {
  const t = useT()
  const table = useTableToolbarState(session)
  // Without a table both tests see undefined and nothing is drawn. With one, either ability is
  // enough: canMerge false and canSplit true gives true && false, so the strip appears with its
  // one button.
  if (!table?.canMerge && !table?.canSplit) return null
  return (
    <>
      <span
        aria-hidden
        data-testid="note-table-strip-sep"
        className="mx-1 h-4 w-px shrink-0 bg-surface-border"
      />
      <div role="toolbar" aria-label={t('noteTableToolbar.ariaLabel')} className="flex shrink-0">
        {table.canMerge && (
          <Tip content={t('noteTableToolbar.mergeCellsHint')}>
            <Button
              size="sm"
              aria-label={t('noteTableToolbar.mergeCellsHint')}
              onClick={() => execMergeCells(session.view)}
            >
              <TableCellsMerge aria-hidden size={15} />
              {t('noteTableToolbar.mergeCells')}
            </Button>
          </Tip>
        )}
        {table.canSplit && (
          <Tip content={t('noteTableToolbar.splitCellHint')}>
            <Button
              size="sm"
              aria-label={t('noteTableToolbar.splitCellHint')}
              onClick={() => execSplitCell(session.view)}
            >
              <TableCellsSplit aria-hidden size={15} />
              {t('noteTableToolbar.splitCell')}
            </Button>
          </Tip>
        )}
      </div>
    </>
  )
}
