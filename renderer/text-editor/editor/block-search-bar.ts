/*
 * Builds the search and replace bar of a code block and ties it to the block's CodeMirror editor.
 * createNoteCodeSearchUi makes the elements; wireNoteCodeSearch adds the listeners and records the
 * bar under its block, where the close and refresh functions find it. The DOM itself holds the
 * state: an attribute on the block says whether the bar is open, and aria-expanded on the toggle
 * does so for the replace row. The typed text goes to the editor as its search query, and the
 * CodeMirror commands run on that.
 */
import {
  findNext,
  findPrevious,
  getSearchQuery,
  replaceAll,
  replaceNext,
  type SearchQuery,
  search,
  setSearchQuery,
} from '@codemirror/search'
import type { EditorState, Extension } from '@codemirror/state'
import type { Command, EditorView } from '@codemirror/view'
import { translateCached as t } from '../../ui'
import { countSearchMatches, formatLiveSearchCounter } from './search-count'
import {
  codeSearchPanel,
  isModFindKeyDown,
  isModReplaceKeyDown,
  toggleReplaceRow,
  toggleSearchPanel,
} from './search-panel'
import {
  box,
  CHEVRON_RIGHT,
  iconButton,
  nameControl,
  type ReplaceRow,
  searchField,
  showReplaceRow,
  textButton,
} from './search-parts'
import { typedQuery } from './text-query'
import { undoReplacementFrom } from './undo-replacement'

// The small search under the toolbar of a code block: plain text in any letter case. It stands
// in the markup of the page, beside the block's editor, and drives that through its query.

// On the block while its bar is open.
export const NOTE_CODE_SEARCH_OPEN_ATTR = 'data-search-open'
// On a block shown at full size: there the keys work the search panel of its editor.
export const NOTE_CODE_MAXIMIZED_ATTR = 'data-maximized'

/**
 * The group and the panel are separate trees, which the caller puts into the page. The parts of
 * the replace row come from ReplaceRow.
 */
export interface NoteCodeSearchUi extends ReplaceRow {
  // The toolbar's group with the button that opens the bar.
  group: HTMLElement
  toggleBtn: HTMLButtonElement
  panel: HTMLElement
  findInput: HTMLInputElement
  findPrevBtn: HTMLButtonElement
  findNextBtn: HTMLButtonElement
  replaceInput: HTMLInputElement
  replaceBtn: HTMLButtonElement
  replaceAllBtn: HTMLButtonElement
  statusEl: HTMLElement
}

/**
 * Asked at each use instead of being kept, since a block may have no editor yet or get another
 * one. Handlers that need a view do without or give up when there is none.
 */
type GetView = () => EditorView | null | undefined

// The panel is for a block that has just got the sheet: the keys can come before its tools.
export function noteCodeSearchExtension(): Extension {
  // This also gives the editor the state field that holds the search query. Without it the effect
  // sent by pushSearchQuery would have nowhere to land.
  return search({ top: true, createPanel: codeSearchPanel })
}

export function createToolbarGroup(className: string, ...children: Node[]): HTMLElement {
  return uneditable(box(className, ...children))
}

export function createToolbarDivider(): HTMLElement {
  const divider = document.createElement('span')
  divider.className = 'note-code-toolbar-divider'
  divider.ariaHidden = 'true'
  return divider
}

export function createSmallToolbarButton(
  action: string,
  title: string,
  iconSvg: string,
): HTMLButtonElement {
  // The action becomes part of a class name: 'search-prev' gives note-code-search-prev-btn.
  const className = `rounded note-code-toolbar-btn note-code-${action}-btn`
  return uneditable(iconButton(className, iconSvg, title))
}

let replaceRowCount = 0

export function createNoteCodeSearchUi(icons: {
  search: string
  prev: string
  next: string
}): NoteCodeSearchUi {
  const toggleBtn = createSmallToolbarButton('search', t('noteCodeSearch.searchTip'), icons.search)
  const findPrevBtn = createSmallToolbarButton(
    'search-prev',
    t('noteCodeSearch.prevMatch'),
    icons.prev,
  )
  const findNextBtn = createSmallToolbarButton(
    'search-next',
    t('noteCodeSearch.nextMatch'),
    icons.next,
  )
  const replaceToggle = createSmallToolbarButton(
    'search-replace-toggle',
    t('docSearch.showReplace'),
    CHEVRON_RIGHT,
  )
  const findInput = searchField(
    'note-code-search-input doc-search-input',
    'noteCodeSearch.findPlaceholder',
    'noteCodeSearch.find',
  )
  const replaceInput = searchField(
    'note-code-replace-input doc-search-input',
    'noteCodeSearch.replacePlaceholder',
    'noteCodeSearch.replaceAria',
  )
  const replaceBtn = textButton(
    'note-code-search-action-btn note-code-search-replace-btn doc-search-btn',
    t('noteCodeSearch.replace'),
  )
  const replaceAllBtn = textButton(
    'note-code-search-action-btn note-code-search-replace-all-btn doc-search-btn doc-search-btn--all',
    t('noteCodeSearch.replaceAll'),
  )
  nameControl(replaceAllBtn, t('docSearch.replaceAllTip'))
  // The small toolbar buttons are marked when they are made; these four come from helpers outside
  // this module.
  for (const element of [findInput, replaceInput, replaceBtn, replaceAllBtn]) uneditable(element)

  const statusEl = document.createElement('span')
  statusEl.className = 'note-code-search-status doc-search-status'
  // Screen readers announce a new count when they are idle, without breaking into what is being
  // read.
  statusEl.ariaLive = 'polite'

  const row = 'note-code-search-row doc-search-row'
  const rows = box(
    'doc-search-rows',
    box(row, findInput, box('doc-search-actions', statusEl, findPrevBtn, findNextBtn)),
  )
  const replaceRow = box(
    `${row} note-code-search-row--replace`,
    replaceInput,
    box('doc-search-actions', replaceBtn, replaceAllBtn),
  )
  // A page can hold many blocks, so each replace row gets its own id: note-code-replace-1, then
  // note-code-replace-2.
  replaceRowCount += 1
  replaceRow.id = `note-code-replace-${replaceRowCount}`

  const lead = uneditable(box('doc-search-lead', replaceToggle))
  const panel = uneditable(box('note-code-search-panel doc-search-panel', lead, rows))
  panel.hidden = true
  const group = createToolbarGroup('note-code-search-group', toggleBtn)
  const ui: NoteCodeSearchUi = {
    group,
    toggleBtn,
    panel,
    rows,
    replaceToggle,
    findInput,
    findPrevBtn,
    findNextBtn,
    replaceRow,
    replaceInput,
    replaceBtn,
    replaceAllBtn,
    statusEl,
  }
  // The focus is not moved, as these elements are not in the page yet. The arrows start disabled
  // because nothing has been counted.
  setNoteCodeReplaceOpen(ui, false, false)
  setNavEnabled(ui, false)
  return ui
}

// The editor around it must not take it for text of the page.
function uneditable<T extends HTMLElement>(element: T): T {
  element.contentEditable = 'false'
  return element
}

/**
 * Weak keys, so that this map does not keep a removed block in memory.
 */
const uiOfBlock = new WeakMap<Element, NoteCodeSearchUi>()

/**
 * To be called once for a block and its bar. A second call would add each listener again, and one
 * press of the search button would then open the bar and shut it at once.
 */
export function wireNoteCodeSearch(
  block: HTMLElement,
  ui: NoteCodeSearchUi,
  getView: GetView,
): void {
  uiOfBlock.set(block, ui)
  const { panel, findInput, replaceInput } = ui
  const noting = undoReplacementFrom(panel, getView)

  // Without an editor the text just stays in the fields; run pushes it again before each command,
  // so nothing typed early is lost.
  const push = () => {
    const view = getView()
    if (view) pushSearchQuery(view, findInput.value, replaceInput.value)
  }
  // The query is pushed first, so the command works on what the fields hold now even if the editor
  // is new or its query was changed elsewhere. The count follows the command because a replacement
  // changes the number of matches.
  const run = (command: Command) => {
    const view = getView()
    if (!view || findInput.value === '') return
    push()
    const isDone = noting(command)(view)
    applySearchCount(ui, view)
    // The editor's selection is what shows the match.
    if (isDone) view.focus()
  }
  // One goes on typing in a field while Enter moves through the matches.
  const runKeepingFocus = (command: Command) => {
    // Noted before run, which may hand the focus to the editor. It is given back only to something
    // inside the panel.
    const focused = document.activeElement
    run(command)
    if (focused instanceof HTMLElement && panel.contains(focused)) focused.focus()
  }
  const press = (button: HTMLElement, act: () => void) =>
    button.addEventListener('click', event => {
      event.preventDefault()
      event.stopPropagation()
      act()
    })

  press(ui.toggleBtn, () => toggleNoteCodeSearchPanel(block, ui, getView))
  press(ui.findPrevBtn, () => runKeepingFocus(findPrevious))
  press(ui.findNextBtn, () => runKeepingFocus(findNext))
  // The focus goes along: to the replace field when the row opens, back to the find field when it
  // shuts.
  press(ui.replaceToggle, () => setNoteCodeReplaceOpen(ui, !isNoteCodeReplaceOpen(ui), true))
  press(ui.replaceBtn, () => runKeepingFocus(replaceNext))
  press(ui.replaceAllBtn, () => runKeepingFocus(replaceAll))
  const { findPrevBtn, findNextBtn, replaceToggle, replaceBtn, replaceAllBtn } = ui
  for (const button of [findPrevBtn, findNextBtn, replaceToggle, replaceBtn, replaceAllBtn]) {
    // A press would take the focus from the field. With mousedown prevented the field is still the
    // active element at the click, and runKeepingFocus can return to it.
    button.addEventListener('mousedown', event => event.preventDefault())
  }

  // Typing updates the query and the count but does not move the editor's selection; that waits
  // for Enter or a button.
  findInput.addEventListener('input', () => {
    push()
    applySearchCount(ui, getView())
  })
  // The replacement has no say in what matches, so the count is not redone.
  replaceInput.addEventListener('input', push)

  panel.addEventListener('keydown', event => {
    const { key, shiftKey, target } = event
    const isInField = target === findInput || target === replaceInput
    // While an input method composes a character, Enter and Escape belong to it and must not
    // search or shut the bar.
    if (event.isComposing) return
    if (key === 'Escape') {
      // One press shuts the bar and goes no further, so handlers around the panel do not act on it
      // too.
      event.stopPropagation()
      setSearchPanelOpen(block, ui, false)
      getView()?.focus()
    } else if (key === 'Enter' && isInField) {
      // Shift+Enter goes back from either field. Plain Enter finds the next match from the find
      // field, but replaces one from the replace field.
      if (shiftKey) runKeepingFocus(findPrevious)
      else runKeepingFocus(target === findInput ? findNext : replaceNext)
    } else if (key === 'Tab' && !shiftKey && target === findInput && isNoteCodeReplaceOpen(ui)) {
      // The arrow buttons stand between the two fields in the markup, so an ordinary Tab would
      // stop at them first.
      replaceInput.select()
    } else return
    // Reached only by keys handled above; the rest have returned and keep their usual effect.
    event.preventDefault()
  })
  for (const type of ['mousedown', 'click']) {
    // The events bubble, so the buttons inside have already had them when they are stopped here.
    panel.addEventListener(type, event => event.stopPropagation())
  }

  // Before the block's editor and that of the page see the key.
  block.addEventListener(
    'keydown',
    event => {
      const isFind = isModFindKeyDown(event)
      if (event.defaultPrevented || !(isFind || isModReplaceKeyDown(event))) return
      event.preventDefault()
      event.stopPropagation()
      // At full size the keys go to the editor's own panel, and this bar is left as it is.
      if (block.getAttribute(NOTE_CODE_MAXIMIZED_ATTR) === 'true') {
        const view = getView()
        if (view) (isFind ? toggleSearchPanel : toggleReplaceRow)(view)
      } else if (isFind) toggleNoteCodeSearchPanel(block, ui, getView)
      else if (isSearchOpen(block)) setNoteCodeReplaceOpen(ui, !isNoteCodeReplaceOpen(ui), true)
      else {
        // The replace key on a shut bar opens both rows. The last argument is false, so the focus
        // stays in the find field, where the search text has to be typed first.
        toggleNoteCodeSearchPanel(block, ui, getView)
        setNoteCodeReplaceOpen(ui, true, false)
      }
    },
    true,
  )
}

function setNoteCodeReplaceOpen(ui: NoteCodeSearchUi, open: boolean, moveFocus: boolean): void {
  showReplaceRow(ui, open)
  if (moveFocus) (open ? ui.replaceInput : ui.findInput).focus()
}

function isNoteCodeReplaceOpen({ replaceToggle }: NoteCodeSearchUi): boolean {
  // There is no flag beside the attribute, so what a screen reader is told and what the code goes
  // by cannot differ.
  return replaceToggle.ariaExpanded === 'true'
}

function isSearchOpen(block: Element): boolean {
  return block.getAttribute(NOTE_CODE_SEARCH_OPEN_ATTR) === 'true'
}

function toggleNoteCodeSearchPanel(
  block: HTMLElement,
  ui: NoteCodeSearchUi,
  getView: GetView,
): void {
  // Read before setSearchPanelOpen changes the attribute that it comes from.
  const willOpen = !isSearchOpen(block)
  setSearchPanelOpen(block, ui, willOpen)
  const view = getView()
  // The bar has opened or shut by now even without an editor; only the query, the count and the
  // editor's focus need one.
  if (!view) return
  if (!willOpen) {
    view.focus()
    return
  }
  const query = getSearchQuery(view.state)
  // An empty query in the editor does not clear the field, so what was typed before the bar was
  // shut is still there.
  if (query.search) ui.findInput.value = query.search
  if (query.replace) ui.replaceInput.value = query.replace
  applySearchCount(ui, view)
}

/**
 * Changes the attribute, the panel and the button together so that they agree. Shutting leaves the
 * fields and the editor's query alone, and the caller decides where the focus goes.
 */
function setSearchPanelOpen(block: HTMLElement, ui: NoteCodeSearchUi, open: boolean): void {
  if (open) block.setAttribute(NOTE_CODE_SEARCH_OPEN_ATTR, 'true')
  else block.removeAttribute(NOTE_CODE_SEARCH_OPEN_ATTR)
  // Has to come before the focus call below, because a field in a hidden panel cannot take the
  // focus.
  ui.panel.hidden = !open
  ui.toggleBtn.classList.toggle('note-code-search-btn--active', open)
  nameControl(ui.toggleBtn, t(open ? 'noteCodeSearch.hideSearch' : 'noteCodeSearch.searchTip'))
  if (open) {
    ui.findInput.focus()
    return
  }
  ui.statusEl.textContent = ''
  setNavEnabled(ui, false)
  // The replace row shuts too, so the next opening starts with the search row alone.
  setNoteCodeReplaceOpen(ui, false, false)
}

/**
 * Unlike Escape or the search button, this does not move the focus to the editor. A block that has
 * the attribute but no recorded bar just loses the attribute.
 */
export function closeNoteCodeSearchPopover(block: HTMLElement): void {
  if (!isSearchOpen(block)) return
  const ui = uiOfBlock.get(block)
  if (ui) setSearchPanelOpen(block, ui, false)
  else block.removeAttribute(NOTE_CODE_SEARCH_OPEN_ATTR)
}

// To be called after each change of the block's text.
export function refreshNoteCodeSearchCount(block: Element, view: EditorView): void {
  const ui = uiOfBlock.get(block)
  if (ui && isSearchOpen(block)) applySearchCount(ui, view)
}

function applySearchCount(ui: NoteCodeSearchUi, view: EditorView | null | undefined): void {
  const { findInput, replaceInput, statusEl } = ui
  // With nothing to search for, the counter is blank instead of showing zero.
  if (!view || findInput.value === '') {
    statusEl.textContent = ''
    setNavEnabled(ui, false)
    return
  }
  // Counted from the fields and not from the editor's stored query, so the number fits what is
  // typed.
  const query = buildQuery(view.state, findInput.value, replaceInput.value)
  const count = countSearchMatches(view.state, query)
  statusEl.textContent = formatLiveSearchCounter(count)
  setNavEnabled(ui, count.total > 0)
}

function setNavEnabled({ findPrevBtn, findNextBtn }: NoteCodeSearchUi, on: boolean): void {
  findPrevBtn.disabled = !on
  findNextBtn.disabled = !on
}

function buildQuery(state: EditorState, search: string, replace: string): SearchQuery {
  // Counting and searching both build their query here, so the number shown is of the matches that
  // the commands go through.
  return typedQuery(state, { search, replace })
}

function pushSearchQuery(view: EditorView, searchText: string, replaceText: string): void {
  // The transaction carries nothing but the effect, so the text and the selection stay as they
  // are.
  view.dispatch({ effects: setSearchQuery.of(buildQuery(view.state, searchText, replaceText)) })
}
