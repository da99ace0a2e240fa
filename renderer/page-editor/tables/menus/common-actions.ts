import {
  ArrowDownFromLine,
  ArrowLeftFromLine,
  ArrowRightFromLine,
  ArrowUpFromLine,
  FoldHorizontal,
  FoldVertical,
  type LucideIcon,
} from 'lucide-react'
import type { MessageKey } from '../../../../shared/messages'
import {
  execAddColumn,
  execAddRow,
  execDeleteColumn,
  execDeleteRow,
} from '../commands/structure-commands'
import type { TableEditor } from '../contents/table-place'

// What the menu of a cell and that of the toolbar both offer, one in rows, the other in buttons.

export interface LineAction {
  icon: LucideIcon
  // In a row, and as the name of a button.
  row: MessageKey
  button: MessageKey
  isOff?: boolean
  run(editor: TableEditor): boolean
}

// New rows of a sorted table come at its end. What can't be done stays in its place: else the next
// press there would delete.
export const rowActions = (isSorted: boolean): LineAction[] => [
  {
    icon: ArrowUpFromLine,
    row: 'tableMenu.rowAbove',
    button: 'noteTableToolbar.addRowAbove',
    isOff: isSorted,
    run: editor => execAddRow(editor, 'above'),
  },
  {
    icon: ArrowDownFromLine,
    row: isSorted ? 'tableMenu.rowEnd' : 'tableMenu.rowBelow',
    button: isSorted ? 'noteTableToolbar.addRowEnd' : 'noteTableToolbar.addRowBelow',
    run: editor => execAddRow(editor, 'below'),
  },
  {
    icon: FoldVertical,
    row: 'tableMenu.deleteRow',
    button: 'noteTableToolbar.deleteRow',
    run: execDeleteRow,
  },
]

export const COLUMN_ACTIONS: readonly LineAction[] = [
  {
    icon: ArrowLeftFromLine,
    row: 'tableMenu.colLeft',
    button: 'noteTableToolbar.addColLeft',
    run: editor => execAddColumn(editor, 'left'),
  },
  {
    icon: ArrowRightFromLine,
    row: 'tableMenu.colRight',
    button: 'noteTableToolbar.addColRight',
    run: editor => execAddColumn(editor, 'right'),
  },
  {
    icon: FoldHorizontal,
    row: 'tableMenu.deleteCol',
    button: 'noteTableToolbar.deleteCol',
    run: execDeleteColumn,
  },
]

export const TABLE_FORMATS = [
  {
    format: 'markdown',
    row: 'tableMenu.copyMarkdown',
    sign: 'noteTableToolbar.formatMarkdown',
    button: 'noteTableToolbar.copyMarkdown',
    hint: 'noteTableToolbar.copyMarkdownHint',
  },
  {
    format: 'csv',
    row: 'tableMenu.copyCsv',
    sign: 'noteTableToolbar.formatCsv',
    button: 'noteTableToolbar.copyCsv',
    hint: 'noteTableToolbar.copyCsvHint',
  },
  {
    format: 'tsv',
    row: 'tableMenu.copyTsv',
    sign: 'noteTableToolbar.formatTsv',
    button: 'noteTableToolbar.copyTsv',
    hint: 'noteTableToolbar.copyTsvHint',
  },
] as const
