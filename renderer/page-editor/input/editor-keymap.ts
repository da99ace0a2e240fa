/*
 * Builds two ProseMirror keymap plugins that tie keys to commands. Where a key has several
 * commands, chainCommands tries them in order and stops at the first that returns true, so the
 * order within a chain decides what happens. A key whose commands all return false goes on to the
 * next plugin and at last to the browser.
 */
import {
  baseKeymap,
  chainCommands,
  createParagraphNear,
  deleteSelection,
  liftEmptyBlock,
  toggleMark,
} from 'prosemirror-commands'
import { keymap } from 'prosemirror-keymap'
import { liftListItem, sinkListItem, splitListItem } from 'prosemirror-schema-list'
import type { Command, Plugin } from 'prosemirror-state'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { onLines } from '../core/whole-lines'
import { insertHardBreak, insertLineAbove, insertLineBelow } from '../line-commands'
import { enterNextCell } from '../tables/commands/entered-cells'
import { addRowOnTabAtEnd } from '../tables/commands/structure-commands'
import { duplicateBlockBelow, moveBlockDown, moveBlockUp } from './block-move'
import { enterInFrame, joinLineBackward, joinLineForward } from './border-keys'
import {
  backspaceOnAtom,
  ctrlEnd,
  ctrlHome,
  deleteCharBackward,
  deleteCharForward,
  deleteOnAtom,
  enterOnAtomSelection,
  enterOnGapCursor,
  insertTab,
  leaveWholePage,
  outdentTab,
  selectAllScoped,
  splitSelectedBlock,
} from './key-commands'
import { extendSelection, leaveFirstFrame, moveCaret } from './line-arrows'
import {
  checklistBackspaceExit,
  countingOn,
  deleteSelectedItems,
  markerTabToList,
  splitChecklistItem,
  splitSelectedItems,
} from './list-commands'

export interface HistoryKeymap {
  undo: Command
  redo: Command
}

/**
 * The undo and redo commands come from the caller, and redo answers to two keys.
 */
export function buildEditorKeymap({ undo, redo }: HistoryKeymap): Plugin {
  const { list_item: listItem } = zelkoraSchema.nodes
  const { bold, italic, underline, strike, code } = zelkoraSchema.marks
  // deleteSelection takes whatever selection isn't empty, so behind it deleteSelectedItems would
  // never get its turn.
  const deleteSelected = chainCommands(deleteSelectedItems, deleteSelection)
  // Backspace and Shift-Backspace reach these only after deleteCharBackward has declined.
  // Mod-Backspace has no such step before them.
  const back = [backspaceOnAtom, joinLineBackward]
  const forward = [deleteOnAtom, joinLineForward]
  // The base bindings are spread first, so a key named below replaces the base one entirely
  // instead of adding to it. That is why Enter lists createParagraphNear and liftEmptyBlock again.
  // In its chain the list commands stand before liftEmptyBlock, which could otherwise lift an
  // empty paragraph out of its item before they saw it.
  return keymap({
    ...baseKeymap,
    'Mod-a': selectAllScoped,
    'Mod-z': undo,
    'Mod-y': redo,
    'Mod-Shift-z': redo,
    'Mod-b': toggleMark(bold),
    'Mod-i': toggleMark(italic),
    'Mod-u': toggleMark(underline),
    'Mod-Shift-s': toggleMark(strike),
    'Mod-e': toggleMark(code),
    Enter: chainCommands(
      enterOnGapCursor,
      enterOnAtomSelection,
      splitChecklistItem,
      splitSelectedItems,
      splitListItem(listItem),
      createParagraphNear,
      enterInFrame,
      countingOn(liftEmptyBlock),
      splitSelectedBlock,
    ),
    'Shift-Enter': insertHardBreak,
    Tab: chainCommands(
      addRowOnTabAtEnd,
      enterNextCell(1),
      markerTabToList,
      onLines(sinkListItem(listItem)),
      insertTab,
    ),
    'Shift-Tab': chainCommands(
      enterNextCell(-1),
      onLines(countingOn(liftListItem(listItem))),
      outdentTab,
    ),
    Backspace: chainCommands(deleteSelected, checklistBackspaceExit, deleteCharBackward, ...back),
    Delete: chainCommands(deleteSelected, deleteCharForward, ...forward),
    'Shift-Backspace': chainCommands(deleteSelected, deleteCharBackward, ...back),
    // Within a line the browser takes away as much as the system does by these keys: a word.
    'Mod-Backspace': chainCommands(deleteSelected, ...back),
    'Mod-Delete': chainCommands(deleteSelected, ...forward),
    'Mod-Enter': insertLineBelow,
    'Mod-Shift-Enter': insertLineAbove,
    ArrowUp: chainCommands(leaveWholePage(-1), leaveFirstFrame('up'), moveCaret('up')),
    ArrowDown: chainCommands(leaveWholePage(1), moveCaret('down')),
    ArrowLeft: chainCommands(leaveWholePage(-1), leaveFirstFrame('left'), moveCaret('left')),
    ArrowRight: leaveWholePage(1),
    Home: leaveWholePage(-1),
    End: leaveWholePage(1),
    PageUp: leaveWholePage(-1),
    PageDown: leaveWholePage(1),
    'Shift-ArrowLeft': extendSelection('left'),
    'Shift-ArrowRight': extendSelection('right'),
    'Alt-ArrowUp': moveBlockUp,
    'Alt-ArrowDown': moveBlockDown,
    'Shift-Alt-ArrowDown': duplicateBlockBelow,
    'Mod-d': duplicateBlockBelow,
  })
}

/**
 * Mod is Cmd on a Mac and Ctrl elsewhere. Naming both makes Ctrl and Cmd work on a Mac; on other
 * systems the two names fall together on one command.
 */
export function extendedKeymapPlugin(): Plugin {
  return keymap({
    'Shift-ArrowUp': extendSelection('up'),
    'Shift-ArrowDown': extendSelection('down'),
    'Ctrl-Home': ctrlHome,
    'Mod-Home': ctrlHome,
    'Ctrl-End': ctrlEnd,
    'Mod-End': ctrlEnd,
  })
}
