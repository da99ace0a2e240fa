/*
 * Works out what the context menu is about and which rows it has, without reading the document or
 * keeping state. The snapshot gives a target; the target, the backend's request and the surface's
 * versions make up a point; from the point come the groups for spelling, clipboard, target and
 * selecting all, in this order. Groups without rows drop out before separators are set. The host
 * and the surfaces act on the ids of the rows, so an id changed here must change there too.
 */
import type { EditorContextMenuRequest } from '../../../../shared/channels/editor'
import {
  isSpellcheckWord,
  MAX_SPELLING_SUGGESTIONS,
  writesToOsDictionary,
} from '../../../../shared/channels/spellcheck'
import type { MessageKey } from '../../../../shared/messages'
import type {
  ChipHit,
  ContextMenuSnapshot,
  Invocation,
  LockedState,
  MenuSlot,
  PlainCaretTools,
  PlainSelectionTools,
  Rect,
  SnapshotSelection,
  SurfaceLiveState,
  TableCellHit,
  WebLinkHit,
} from './surfaces'

// What the menu is about.
export type ContextMenuTarget =
  | ({ kind: 'table-cell'; surface: 'rich' } & TableCellHit)
  | ({ kind: 'zelkora-chip'; surface: 'rich' } & ChipHit)
  | ({ kind: 'web-link'; surface: 'rich' } & WebLinkHit)
  | { kind: 'caret' | 'selection'; surface: 'rich' | 'field' }
  | ({ kind: 'selection'; surface: 'plain' } & PlainSelectionTools)
  | ({ kind: 'caret'; surface: 'plain' } & PlainCaretTools)

/**
 * Comes from the snapshot alone, so for a mouse press it tells of the selection as it was when the
 * snapshot was taken.
 */
export type PreClickTarget = Invocation & {
  target: ContextMenuTarget
  selection: SnapshotSelection
  locked: LockedState
}

// Fixed when the menu opens.
export type ContextMenuPoint = PreClickTarget & {
  caps: {
    canCut: boolean
    canCopy: boolean
    canPaste: boolean
    canSelectAll: boolean
    spelling: SpellingCaps | null
  }
  live: SurfaceLiveState
  anchor: Rect
  token: string
  expiresAt: number
}

/**
 * The word is trimmed and never empty. The suggestions may be none, and the row for the dictionary
 * can then stand alone.
 */
export interface SpellingCaps {
  word: string
  suggestions: string[]
}

/**
 * A label is either a key to be translated or finished text, as for suggested words.
 * `suggestionIndex` goes with the latter and tells the backend which word was chosen.
 */
export interface EditorMenuItem {
  kind: 'item'
  id: string
  label: { key: MessageKey } | { text: string }
  // Only present when the row is disabled.
  enabled?: false
  suggestionIndex?: number
}

/**
 * A submenu holds plain items, so there is no deeper nesting. A slot is a place that the surface
 * fills with its own content.
 */
export type EditorMenuEntry =
  | EditorMenuItem
  | { kind: 'submenu'; id: string; label: { key: MessageKey }; items: EditorMenuItem[] }
  | { kind: 'separator' }
  | { kind: 'slot'; slot: MenuSlot }

export function resolvePreClickTarget(snapshot: ContextMenuSnapshot): PreClickTarget {
  const { selection, locked } = snapshot
  // Built anew, branch by branch, so that a `caretRect` goes along for the keyboard and for
  // nothing else.
  const invocation: Invocation =
    snapshot.invokedBy === 'keyboard'
      ? { invokedBy: 'keyboard', caretRect: snapshot.caretRect }
      : { invokedBy: 'mouse' }
  return { target: resolveTarget(snapshot), selection, locked, ...invocation }
}

export function buildContextPoint(
  preClick: PreClickTarget,
  request: EditorContextMenuRequest,
  live: SurfaceLiveState,
): ContextMenuPoint {
  // What the host has put over `x` and `y` arrives here as part of the request. A press at 10, 20
  // becomes an anchor of no width and height at that point, while a keyboard menu takes the whole
  // rectangle of the caret and ignores both.
  const { canCut, canCopy, canPaste, canSelectAll, token, expiresAt, x, y } = request
  return {
    ...preClick,
    caps: { canCut, canCopy, canPaste, canSelectAll, spelling: buildSpellingCaps(request) },
    live,
    anchor: preClick.invokedBy === 'keyboard' ? preClick.caretRect : { x, y, width: 0, height: 0 },
    token,
    expiresAt,
  }
}

export function buildEditorContextMenuItems(
  point: ContextMenuPoint,
  platform: string,
): EditorMenuEntry[] {
  const groups = [
    spellingGroup(point, platform),
    clipboardGroup(point),
    targetActionsGroup(point),
    tailGroup(point),
  ]
  // Filtered first, so that the index counts groups with rows. Without a misspelled word the
  // clipboard group has index 0 and gets no separator before it; numbering before filtering would
  // open the menu with one.
  return groups
    .filter(group => group.length > 0)
    .flatMap((group, index) => (index > 0 ? [{ kind: 'separator' }, ...group] : group))
}

function resolveTarget(snapshot: ContextMenuSnapshot): ContextMenuTarget {
  const { surface } = snapshot
  const kind = textualKind(snapshot)
  if (surface.kind === 'rich') {
    const { tableCell, chip, webLink } = surface.hit
    // The order decides when several hits apply: a link in a table cell gives the menu of the
    // cell, and a link within selected text the menu of the link.
    if (tableCell) return { kind: 'table-cell', surface: 'rich', ...tableCell }
    if (chip) return { kind: 'zelkora-chip', surface: 'rich', ...chip }
    if (webLink) return { kind: 'web-link', surface: 'rich', ...webLink }
    return { kind, surface: 'rich' }
  }
  if (surface.kind === 'field') return { kind, surface: 'field' }
  // The target gets the tools that fit its kind. A press beside selected code thus brings those of
  // the caret, though a selection exists.
  return kind === 'selection'
    ? { kind, surface: 'plain', ...surface.selectionTools }
    : { kind, surface: 'plain', ...surface.caretTools }
}

// A press beside a selection is about the place, not about the selection.
function textualKind({ selection, invokedBy }: ContextMenuSnapshot): 'caret' | 'selection' {
  if (selection.empty) return 'caret'
  // The keyboard points at no place, so a selection counts there whatever `clickedInsideSelection`
  // says.
  return invokedBy === 'keyboard' || selection.clickedInsideSelection ? 'selection' : 'caret'
}

function buildSpellingCaps(request: EditorContextMenuRequest): SpellingCaps | null {
  const word = request.misspelledWord.trim()
  // A word of blanks is no word, and its suggestions go with it.
  if (!word) return null
  // Cut at the end, never filtered: the index of a row must be the index in the backend's own
  // list, since nothing but that number is sent back.
  return { word, suggestions: request.suggestions.slice(0, MAX_SPELLING_SUGGESTIONS) }
}

function spellingGroup({ caps }: ContextMenuPoint, platform: string): EditorMenuEntry[] {
  // An empty list, not null, lets the group drop out when the menu is put together.
  if (!caps.spelling) return []
  const { word, suggestions } = caps.spelling
  const rows: EditorMenuEntry[] = suggestions.map((text, index) => ({
    kind: 'item',
    id: `spelling.replace.${index}`,
    label: { text },
    suggestionIndex: index,
  }))
  // Decides on learning the word, not on replacing it: a word that is too long keeps its
  // suggestions and merely lacks this row.
  if (isSpellcheckWord(word)) {
    const key = writesToOsDictionary(platform) ? 'editorMenu.addWordOs' : 'editorMenu.addWord'
    rows.push(item('spelling.addToDictionary', key))
  }
  return rows
}

function clipboardGroup({ caps, selection, target }: ContextMenuPoint): EditorMenuEntry[] {
  // The backend's flags may say no while cells are selected, so the cells count by themselves.
  const canCopy = caps.canCopy || selection.hasCellSelection
  // Cut and copy are left out when there is nothing to take. The paste rows keep their places and
  // are disabled instead.
  return [
    ...when(caps.canCut || selection.hasCellSelection, item('clipboard.cut', 'editorMenu.cut')),
    ...when(canCopy, item('clipboard.copy', 'editorMenu.copy')),
    ...when(
      canCopy && target.surface === 'rich',
      item('clipboard.copyMarkdown', 'editorMenu.copySelectionAsMarkdown'),
    ),
    item('clipboard.paste', 'editorMenu.paste', caps.canPaste),
    item('clipboard.pasteAsText', 'editorMenu.pasteAsText', caps.canPaste),
  ]
}

function targetActionsGroup(point: ContextMenuPoint): EditorMenuEntry[] {
  const { target } = point
  switch (target.kind) {
    case 'table-cell':
      // A single slot takes the place of rows, and the surface renders the table's menu there.
      return [{ kind: 'slot', slot: 'table-menu' }]
    case 'zelkora-chip':
      return [
        item('chip.open', 'linkMenu.open'),
        item('chip.openBeside', 'linkMenu.openBeside'),
        item('chip.copyLink', 'editorMenu.chipCopyLink'),
        item('chip.replacePage', 'linkMenu.replacePage'),
        item('chip.toText', 'linkMenu.unlink'),
      ]
    case 'web-link':
      return [
        item('webLink.open', 'linkMenu.open'),
        item('webLink.copyAddress', 'linkCaretBar.copyAddress'),
        item('webLink.edit', 'editorMenu.editLink'),
        item('webLink.remove', 'editorMenu.removeLink'),
      ]
    case 'caret':
      if (target.surface === 'rich') return richCaretActions
      // A field has nothing to offer besides the clipboard and selecting all, so its group is
      // empty.
      return target.surface === 'plain' ? plainCaretActions(target) : []
    case 'selection':
      if (target.surface === 'rich') return richSelectionActions(point)
      return target.surface === 'plain' ? plainSelectionActions(target, point.locked) : []
  }
}

function tailGroup({ target, caps }: ContextMenuPoint): EditorMenuEntry[] {
  // The menus of cells and links end without this row. For a caret or a selection it is there even
  // when it can't be used, then disabled.
  const isText = target.kind === 'caret' || target.kind === 'selection'
  return when(isText, item('edit.selectAll', 'editorMenu.selectAll', caps.canSelectAll))
}

/**
 * Built once at load and shared by the menus, so it must not be changed in place. `submenu` and
 * `item` can be called up here because function declarations are hoisted.
 */
const richCaretActions: EditorMenuEntry[] = [
  submenu('blockStyle', 'editorMenu.blockStyle', [
    item('blockStyle.paragraph', 'noteToolbar.paragraphNormal'),
    item('blockStyle.h1', 'noteToolbar.heading1'),
    item('blockStyle.h2', 'noteToolbar.heading2'),
    item('blockStyle.h3', 'noteToolbar.heading3'),
    item('blockStyle.quote', 'noteToolbar.quote'),
  ]),
  submenu('list', 'editorMenu.list', [
    item('list.bullet', 'noteToolbar.bulletList'),
    item('list.numbered', 'noteToolbar.numberedList'),
    item('list.checklist', 'noteToolbar.checklist'),
  ]),
]

function plainCaretActions(tools: PlainCaretTools): EditorMenuEntry[] {
  // With neither tool the list is empty, and no separator is left behind.
  return [
    ...when(tools.canFormatDoc, item('plain.formatDoc', 'codeToolbar.format')),
    ...when(tools.canFold, item('plain.foldToggle', 'editorMenu.foldToggle')),
  ]
}

function richSelectionActions({ selection, locked }: ContextMenuPoint): EditorMenuEntry[] {
  // A selection need not be empty to lack text; the actions below all work on text.
  if (!selection.hasTextSelection) return []
  return [
    item('link.create', 'editorMenu.makeLink'),
    submenu('case', 'noteToolbar.textCase', [
      item('case.sentence', 'noteToolbar.caseSentence'),
      item('case.lower', 'noteToolbar.caseLower'),
      item('case.upper', 'noteToolbar.caseUpper'),
      item('case.title', 'noteToolbar.caseTitle'),
    ]),
    item('format.clear', 'noteToolbar.clearFormat'),
    ...when(
      selection.wholeBlocks && locked === 'no',
      item('selection.extractToPage', 'editorMenu.extractToPage'),
    ),
  ]
}

// What would write the content of a locked page elsewhere is left out there.
function plainSelectionActions(tools: PlainSelectionTools, locked: LockedState): EditorMenuEntry[] {
  // Gathered first, because the submenu depends on their number: Base64 alone makes a submenu of
  // one row, and none at all makes no submenu.
  const decoders = [
    ...when(tools.canDecodeJwt, item('plain.decode.jwt', 'editorMenu.decodeJwt')),
    ...when(tools.canDecodeBase64, item('plain.decode.base64', 'editorMenu.decodeBase64')),
    ...when(tools.canDecodeUrl, item('plain.decode.url', 'editorMenu.decodeUrl')),
  ]
  // Governs decoding and the hashes. Searching and the JSON rows don't ask for it and stay on a
  // locked page.
  const isOpen = locked === 'no'
  return [
    item('plain.findInDoc', 'editorMenu.findInDoc'),
    ...when(isOpen && decoders.length > 0, submenu('plain.decode', 'editorMenu.decode', decoders)),
    ...when(isOpen && tools.canHash, item('plain.hashSha256', 'editorMenu.hashSha256')),
    ...when(isOpen && tools.canHash, item('plain.hashMd5', 'editorMenu.hashMd5')),
    ...when(tools.canFormatJson, item('plain.formatJson', 'palette.jsonFormat')),
    ...when(tools.canUnescapeJson, item('plain.unescapeJson', 'editorMenu.unescapeJson')),
  ]
}

function item(id: string, key: MessageKey, enabled = true): EditorMenuItem {
  // Spreading `false` adds nothing, so an enabled row has no `enabled` key at all, as the type
  // demands.
  return { kind: 'item', id, label: { key }, ...(!enabled && { enabled }) }
}

function submenu(id: string, key: MessageKey, items: EditorMenuItem[]): EditorMenuEntry {
  return { kind: 'submenu', id, label: { key }, items }
}

/**
 * Gives a list of one or none, to be spread among other rows. The entry is built by the caller
 * even if it is then dropped, so building it must have no effects.
 */
function when<Entry>(applies: boolean, entry: Entry): Entry[] {
  return applies ? [entry] : []
}
