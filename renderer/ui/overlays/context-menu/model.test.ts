/*
 * Checks which rows the menu offers, and in what order, without a document or a surface. Each case
 * changes a few values of a common request and snapshot; `menu` leads them through the model's
 * functions in the order the host uses and writes each group as one string. Most expectations
 * leave out the clipboard group, which has cases of its own.
 */
import { describe, expect, it } from 'vitest'
import type { EditorContextMenuRequest } from '../../../../shared/channels/editor'
import { buildContextPoint, buildEditorContextMenuItems, resolvePreClickTarget } from './model'
import type { ContextMenuSnapshot, SnapshotSelection } from './surfaces'

const request: EditorContextMenuRequest = {
  token: 'a',
  expiresAt: 0,
  x: 10,
  y: 20,
  keyboardGesture: false,
  canCut: true,
  canCopy: true,
  canPaste: true,
  canSelectAll: true,
  misspelledWord: '',
  suggestions: [],
}
const caret: SnapshotSelection = {
  empty: true,
  wholeBlocks: false,
  hasTextSelection: false,
  clickedInsideSelection: false,
  hasCellSelection: false,
}
/**
 * Text is selected and the press was inside it; cases that need a press beside it turn the last
 * flag off.
 */
const selected = { ...caret, empty: false, hasTextSelection: true, clickedInsideSelection: true }
const field: ContextMenuSnapshot['surface'] = { kind: 'field' }
/**
 * An empty hit stands for plain text: no cell and no link under the press.
 */
const rich = (hit = {}): ContextMenuSnapshot['surface'] => ({ kind: 'rich', hit })
/**
 * The flags are mixed on purpose of contrast: one decoder of three gives `plain.decode>1`, and the
 * JSON row for unescaping must be missing.
 */
const code: ContextMenuSnapshot['surface'] = {
  kind: 'plain',
  selectionTools: {
    canDecodeJwt: false,
    canDecodeBase64: true,
    canDecodeUrl: false,
    canHash: true,
    canFormatJson: true,
    canUnescapeJson: false,
  },
  caretTools: { canFormatDoc: true, canFold: false, isLog: false },
}

// The menu as text: a group a line, disabled rows in brackets.
function menu(
  snapshot: Partial<ContextMenuSnapshot>,
  changes: Partial<EditorContextMenuRequest> = {},
): string[] {
  // The mouse is the default. A case for the keyboard has to bring its `caretRect`, because the
  // anchor is taken from it.
  const whole = { invokedBy: 'mouse', selection: caret, locked: 'no', surface: field, ...snapshot }
  const preClick = resolvePreClickTarget(whole as ContextMenuSnapshot)
  const live = { docVersion: 0, selectionVersion: 0 }
  const point = buildContextPoint(preClick, { ...request, ...changes }, live)
  return buildEditorContextMenuItems(point, 'linux')
    .map(entry => {
      // Joining puts a blank on either side of the bar, and the split looks for just that: `a | b
      // c` becomes `a` and `b c`.
      if (entry.kind === 'separator') return '|'
      if (entry.kind === 'slot') return entry.slot
      if (entry.kind === 'submenu') return `${entry.id}>${entry.items.length}`
      return entry.enabled === false ? `(${entry.id})` : entry.id
    })
    .join(' ')
    .split(' | ')
}

const cell = { tablePos: 1, cellPos: 2, canMerge: false, canSplit: false, sortActive: false }
const chip = { href: 'zelkora://a/b', itemId: 'b' }
const richActions = 'link.create case>4 format.clear'

describe('what the menu is about', () => {
  it.each([
    ['a caret', { surface: rich() }, 'blockStyle>5 list>3'],
    ['a selection', { surface: rich(), selection: selected }, richActions],
    [
      'the place beside a selection',
      { surface: rich(), selection: { ...selected, clickedInsideSelection: false } },
      'blockStyle>5 list>3',
    ],
    [
      'a selection, from the keyboard',
      {
        surface: rich(),
        selection: { ...selected, clickedInsideSelection: false },
        invokedBy: 'keyboard',
        caretRect: { x: 0, y: 0, width: 0, height: 0 },
      },
      richActions,
    ],
    [
      'whole blocks',
      { surface: rich(), selection: { ...selected, wholeBlocks: true } },
      `${richActions} selection.extractToPage`,
    ],
    [
      'whole blocks of a locked page',
      {
        surface: rich(),
        selection: { ...selected, wholeBlocks: true },
        locked: 'session-unlocked',
      },
      richActions,
    ],
    [
      'selected code',
      { surface: code, selection: selected },
      'plain.findInDoc plain.decode>1 plain.hashSha256 plain.hashMd5 plain.formatJson',
    ],
    [
      'selected text of a locked page',
      { surface: code, selection: selected, locked: 'session-unlocked' },
      'plain.findInDoc plain.formatJson',
    ],
  ] satisfies [string, Partial<ContextMenuSnapshot>, string][])(
    '%s',
    (_name, snapshot, actions) => {
      // No word is misspelled here, so the clipboard group comes first and is cut off. What stays
      // is the group of the target and the one for selecting all.
      expect(menu(snapshot).slice(1)).toEqual([actions, 'edit.selectAll'])
    },
  )

  it('is the cell before a link in it, and a link before the selected text', () => {
    const links = 'chip.open chip.openBeside chip.copyLink chip.replacePage chip.toText'
    // Both hits are given, and the cell wins. The result has one group, so selecting all is
    // missing as well: it is for carets and selections.
    expect(menu({ surface: rich({ tableCell: cell, chip }) }).slice(1)).toEqual(['table-menu'])
    expect(menu({ surface: rich({ chip }), selection: selected }).slice(1)).toEqual([links])
  })
})

describe('spelling', () => {
  const clipboard = 'clipboard.cut clipboard.copy clipboard.paste clipboard.pasteAsText'
  // Seven words, two more than are shown.
  const suggestions = ['а', 'б', 'в', 'г', 'д', 'е', 'ё']
  const replacements = [0, 1, 2, 3, 4].map(index => `spelling.replace.${index}`).join(' ')
  it.each([
    [
      'five suggestions at most',
      ' превет ',
      suggestions,
      `${replacements} spelling.addToDictionary`,
    ],
    ['64 letters can be learned', 'а'.repeat(64), [], 'spelling.addToDictionary'],
    ['65 letters can not', 'а'.repeat(65), [], clipboard],
    ['no word', '  ', suggestions, clipboard],
  ])('%s', (_name, misspelledWord, words, group) => {
    // The spelling group stands first when it has rows. If it has none, the clipboard group moves
    // up, which is how its absence shows. The blanks around the first word must not hinder it.
    expect(menu({}, { misspelledWord, suggestions: words })[0]).toBe(group)
  })
})

it('offers cells to the clipboard though the page has no selection', () => {
  const selection = { ...caret, hasCellSelection: true }
  // The backend reports that nothing can be done, so it is the cells alone that bring cut, copy
  // and the Markdown row. Paste and selecting all stay in their places, disabled.
  const nothing = { canCut: false, canCopy: false, canPaste: false, canSelectAll: false }
  expect(menu({ surface: rich(), selection }, nothing)).toEqual([
    'clipboard.cut clipboard.copy clipboard.copyMarkdown (clipboard.paste) (clipboard.pasteAsText)',
    'blockStyle>5 list>3',
    '(edit.selectAll)',
  ])
})
