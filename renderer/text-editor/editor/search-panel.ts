/*
 * Builds the search and replace panel of an editor, and the key commands that work with it. What
 * is typed or toggled goes through commit, which makes a query, tries a regular expression that is
 * not yet known, dispatches the query and counts the matches. That count decides whether run may
 * carry out a command. Queries set elsewhere arrive through update and are shown in the fields.
 * Panels register in livePanels under their view, where the commands find them.
 */
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  replaceAll,
  replaceNext,
  type SearchQuery,
  searchPanelOpen,
  setSearchQuery,
} from '@codemirror/search'
import type { EditorState } from '@codemirror/state'
import type { Command, EditorView, Panel, ViewUpdate } from '@codemirror/view'
import type { MessageKey } from '../../../shared/messages'
import { setDomTip, translateCached as t } from '../../ui'
import { leaveSearch, openSearch, takeRevealed } from './open-search'
import { countSearchMatches, formatLiveSearchCounter, formatSearchCapHint } from './search-count'
import {
  box,
  CHEVRON_DOWN,
  CHEVRON_RIGHT,
  CHEVRON_UP,
  CROSS,
  iconButton,
  nameControl,
  searchField,
  showReplaceRow,
  textButton,
} from './search-parts'
import { typedQuery } from './text-query'
import { tryExpression } from './try-expression'
import { undoReplacementFrom } from './undo-replacement'

// Longer texts aren't counted.
const SEARCH_COUNT_DOC_CAP_CHARS = 2 * 1024 * 1024
// Counting takes longer than one letter may: in longer texts it waits until the typing rests.
const COUNT_AT_ONCE_MAX_CHARS = 64 * 1024
/**
 * This wait serves both the typing in the find field and the counting in longer texts.
 */
const FIND_DEBOUNCE_MS = 140

// By the place of the key, so that they work in every keyboard layout.
export function isModFindKeyDown(event: KeyboardEvent): boolean {
  return isModKeyDown(event, 'KeyF')
}

export function isModReplaceKeyDown(event: KeyboardEvent): boolean {
  return isModKeyDown(event, 'KeyH')
}

function isModKeyDown({ ctrlKey, metaKey, altKey, shiftKey, code }: KeyboardEvent, key: string) {
  return (ctrlKey || metaKey) && !altKey && !shiftKey && code === key
}

export function toggleSearchPanel(view: EditorView): boolean {
  // A panel that is open but was merely revealed goes to openSearch, which focuses it; the next
  // press closes it.
  return isInUse(view) ? leaveSearch(view) : openSearch(view)
}

export function toggleReplaceRow(view: EditorView): boolean {
  if (isInUse(view)) livePanels.get(view)?.toggleReplace()
  else {
    openSearch(view)
    // openSearch has built the panel by now, and its constructor has registered it. The focus
    // stays in the find field.
    livePanels.get(view)?.setReplaceOpen(true, false)
  }
  return true
}

// To a panel that came by itself the first key leads.
function isInUse(view: EditorView): boolean {
  // takeRevealed comes first because it also removes the mark. Asked second, it would be skipped
  // for a closed panel, and a stale mark would make a later key press open instead of close.
  return !takeRevealed(view) && searchPanelOpen(view.state)
}

// The keys of the editor obey the open panel: where it finds nothing, they do nothing either.
export const findNextMatch: Command = view => runSearch(view, findNext)
export const findPreviousMatch: Command = view => runSearch(view, findPrevious)

function runSearch(view: EditorView, command: Command): boolean {
  const panel = livePanels.get(view)
  // Without a panel the library's command runs directly, and its own answer tells whether the key
  // was used.
  if (!panel) return command(view)
  panel.run(command)
  return true
}

export function codeSearchPanel(view: EditorView): Panel {
  return new CodeSearchPanel(view)
}

/**
 * Filled by the constructor, emptied by destroy.
 */
const livePanels = new WeakMap<EditorView, CodeSearchPanel>()
// They took too long, and aren't valid any more.
const givenUp = new WeakSet<SearchQuery>()
let panelCount = 0

class CodeSearchPanel implements Panel {
  readonly top = true
  readonly dom: HTMLElement
  private readonly findInput = searchField(
    'doc-search-input',
    'codeSearch.findPlaceholder',
    'codeSearch.findAria',
  )
  private readonly replaceInput = searchField(
    'doc-search-input',
    'codeSearch.replacePlaceholder',
    'codeSearch.replaceAria',
  )
  private readonly status = document.createElement('span')
  private readonly caseToggle = this.toggle('Aa', 'codeSearch.caseTip')
  private readonly regexToggle = this.toggle('.*', 'codeSearch.regexTip')
  private readonly wordToggle = this.toggle('“ab”', 'codeSearch.wholeWordTip')
  private readonly prevBtn = this.button('doc-search-navbtn', CHEVRON_UP, 'codeSearch.prevTip')
  private readonly nextBtn = this.button('doc-search-navbtn', CHEVRON_DOWN, 'codeSearch.nextTip')
  readonly replaceToggle = this.button('doc-search-iconbtn', CHEVRON_RIGHT, 'docSearch.showReplace')
  readonly rows: HTMLElement
  readonly replaceRow: HTMLElement
  private readonly noting: (command: Command) => Command
  private replaceOpen = false
  /**
   * Set by updateCount alone and read by run, so a count has to come before a command.
   */
  private navEnabled = false
  private debounce: ReturnType<typeof setTimeout> | undefined
  private recount: ReturnType<typeof setTimeout> | undefined
  /**
   * Does nothing until a trial begins; then it holds the function that ends that trial.
   */
  private endTrial = () => {}

  constructor(private readonly view: EditorView) {
    livePanels.set(view, this)
    this.status.className = 'doc-search-status'
    this.status.ariaLive = 'polite'
    // The library looks for this attribute when the panel is already open, to focus and select the
    // field.
    this.findInput.setAttribute('main-field', 'true')
    this.findInput.oninput = () => this.onFindInput()
    this.replaceInput.oninput = () => this.commit()
    this.prevBtn.onclick = () => this.run(findPrevious)
    this.nextBtn.onclick = () => this.run(findNext)
    this.replaceToggle.onclick = () => this.toggleReplace()

    const close = this.button('doc-search-iconbtn', CROSS, 'codeSearch.closeTip')
    close.onclick = () => closeSearchPanel(view)
    const replace = textButton('doc-search-btn', t('codeSearch.replace'))
    replace.onclick = () => this.run(replaceNext)
    const all = textButton('doc-search-btn doc-search-btn--all', t('codeSearch.replaceAll'))
    all.onclick = () => this.run(replaceAll)
    nameControl(all, t('docSearch.replaceAllTip'))
    // The field keeps the focus.
    for (const button of [replace, all]) button.onmousedown = event => event.preventDefault()

    const nav = box('doc-search-nav', this.prevBtn, this.nextBtn)
    const toggles = [this.caseToggle, this.regexToggle, this.wordToggle]
    this.rows = box(
      'doc-search-rows',
      box(
        'doc-search-row',
        this.findInput,
        box('doc-search-actions', box('doc-search-navgroup', this.status, nav), ...toggles),
      ),
    )
    this.replaceRow = box(
      'doc-search-row doc-search-row--replace',
      this.replaceInput,
      box('doc-search-actions', replace, all),
    )
    // aria-controls points to the row by its id, which must be unique among all editors of the
    // document.
    panelCount += 1
    this.replaceRow.id = `doc-search-replace-${panelCount}`
    // A read-only text gets no button for replacing, and setReplaceOpen refuses to open the row
    // there as well.
    const lead = box('doc-search-lead', ...(view.state.readOnly ? [] : [this.replaceToggle]))
    this.dom = box('doc-search-panel', lead, this.rows, box('doc-search-close', close))
    this.dom.onkeydown = event => this.onKeyDown(event)
    this.noting = undoReplacementFrom(this.dom, () => view)
    this.setReplaceOpen(false, false)
    // The panel can open with a query already in the state, so the fields and toggles start from
    // it.
    this.showQuery(getSearchQuery(view.state))
  }

  mount(): void {
    // Focusing waits for mount, since an element outside the document can't take the focus.
    this.findInput.focus()
    this.findInput.select()
    this.updateCount()
  }

  update({ transactions, docChanged, selectionSet, state }: ViewUpdate): void {
    for (const { effects } of transactions) {
      for (const effect of effects) if (effect.is(setSearchQuery)) this.showQuery(effect.value)
    }
    // With the text and the selection unchanged, neither the total nor the place of the current
    // match can differ.
    if (!docChanged && !selectionSet) return
    clearTimeout(this.recount)
    if (state.doc.length <= COUNT_AT_ONCE_MAX_CHARS) this.updateCount()
    else this.recount = setTimeout(() => this.updateCount(), FIND_DEBOUNCE_MS)
  }

  destroy(): void {
    // A newer panel may already be registered for the same view, and its entry must stay.
    if (livePanels.get(this.view) === this) livePanels.delete(this.view)
    clearTimeout(this.debounce)
    clearTimeout(this.recount)
    this.endTrial()
  }

  toggleReplace(): void {
    this.setReplaceOpen(!this.replaceOpen, true)
  }

  setReplaceOpen(open: boolean, moveFocus: boolean): void {
    if (open && this.view.state.readOnly) return
    this.replaceOpen = open
    showReplaceRow(this, open)
    if (moveFocus) (open ? this.replaceInput : this.findInput).focus()
  }

  // Where an expression finds empty places alone, nothing may be selected or replaced.
  run(command: Command): void {
    // Committing first makes the command use what stands in the fields, even if the typing pause
    // isn't over. For a new regular expression the command waits until the trial has answered.
    this.commit(() => {
      if (!this.navEnabled) return
      this.noting(command)(this.view)
      // In a text over 64 K letters, update would let the count wait for 140 ms. Here it is right
      // at once, and the waiting one is dropped.
      this.updateCount()
    })
  }

  private commit(then = () => {}): void {
    // This commit does what the waiting one would have done, and a trial of an older expression
    // must not answer after it.
    clearTimeout(this.debounce)
    this.endTrial()
    const now = getSearchQuery(this.view.state)
    const query = typedQuery(this.view.state, {
      search: this.findInput.value,
      replace: this.replaceInput.value,
      caseSensitive: isPressed(this.caseToggle),
      regexp: isPressed(this.regexToggle),
      wholeWord: isPressed(this.wordToggle),
    })
    // The order matters: the count reads the query from the state, and what follows reads
    // navEnabled from the count.
    const seek = () => {
      this.view.dispatch({ effects: setSearchQuery.of(query) })
      this.updateCount()
      then()
    }
    // A query equal to the present valid one was accepted before and needs no new trial. One that
    // was given up is invalid, so it is tried again.
    const isKnown = query.eq(now) && now.valid
    if (query.regexp && !isKnown) {
      this.endTrial = tryExpression(query, [this.view.state.doc.toString()], isQuick => {
        if (!isQuick) givenUp.add(Object.assign(query, { valid: false }))
        seek()
      })
    } else seek()
  }

  private updateCount(): void {
    clearTimeout(this.recount)
    const { text, navEnabled, hint = null } = searchStatus(this.view.state)
    this.status.textContent = text
    setDomTip(this.status, hint)
    this.navEnabled = navEnabled
    this.prevBtn.disabled = !navEnabled
    this.nextBtn.disabled = !navEnabled
  }

  private showQuery({ search, replace, caseSensitive, regexp, wholeWord }: SearchQuery): void {
    // Text that already stands in the field is left alone: writing it again could move the caret
    // of whoever is typing.
    if (this.findInput.value !== search) {
      this.findInput.value = search
      // The next letter begins another one.
      this.findInput.select()
    }
    if (this.replaceInput.value !== replace) this.replaceInput.value = replace
    this.caseToggle.ariaPressed = String(caseSensitive)
    this.regexToggle.ariaPressed = String(regexp)
    this.wordToggle.ariaPressed = String(wholeWord)
  }

  private onFindInput(): void {
    clearTimeout(this.debounce)
    // Its answer would put the former text back.
    this.endTrial()
    // Each letter starts the wait afresh, so a word typed quickly is sought once.
    this.debounce = setTimeout(() => this.commit(), FIND_DEBOUNCE_MS)
  }

  private onKeyDown(event: KeyboardEvent): void {
    // While a letter is being composed, Enter and Escape belong to the input method.
    if (event.isComposing) return
    const { key, shiftKey, target } = event
    const isInField = target === this.findInput || target === this.replaceInput
    if (isModFindKeyDown(event)) toggleSearchPanel(this.view)
    else if (isModReplaceKeyDown(event)) this.toggleReplace()
    else if (key === 'F3') this.run(shiftKey ? findPrevious : findNext)
    else if (key === 'Enter' && isInField) {
      if (shiftKey) this.run(findPrevious)
      else this.run(target === this.findInput ? findNext : replaceNext)
    } else if (key === 'Tab' && !shiftKey && target === this.findInput && this.replaceOpen) {
      // Whoever replaces writes the other word next. Shift+Tab leads past the buttons between.
      this.replaceInput.select()
    } else if (key === 'Escape') {
      // Escape would otherwise also reach handlers around the panel.
      event.stopPropagation()
      closeSearchPanel(this.view)
    } else return
    // Reached by the keys handled above; all others have returned and keep their usual effect.
    event.preventDefault()
  }

  private toggle(sign: string, tip: MessageKey): HTMLButtonElement {
    const toggle = textButton('doc-search-toggle', sign)
    nameControl(toggle, t(tip))
    toggle.onclick = () => {
      // The state is switched before commit, which reads it from the button. A toggle never set
      // counts as not pressed, so its first click gives true.
      toggle.ariaPressed = String(!isPressed(toggle))
      this.commit()
      this.findInput.focus()
    }
    return toggle
  }

  private button(className: string, icon: string, tip: MessageKey): HTMLButtonElement {
    return iconButton(className, icon, t(tip))
  }
}

// What the panel tells of its query, and whether there is a match to go to.
function searchStatus(state: EditorState): { text: string; navEnabled: boolean; hint?: string } {
  const query = getSearchQuery(state)
  const invalid = { text: t('codeSearch.invalidExpr'), navEnabled: false }
  // The library calls an empty query invalid. Asked later, an empty field would be reported as a
  // wrong expression.
  if (query.search === '') return { text: '', navEnabled: false }
  // These queries are marked invalid too, so this must be asked before valid to give the more
  // exact message. The set knows them by identity, not by their text.
  if (givenUp.has(query)) return { text: t('codeSearch.tooLong'), navEnabled: false }
  if (!query.valid) return invalid
  if (state.doc.length > SEARCH_COUNT_DOC_CAP_CHARS) {
    // Without a count, an expression that matches the empty string is refused outright: a* is
    // refused, a+ passes. For the rest the buttons work, though it isn't known whether there is a
    // match.
    if (query.regexp && new RegExp(query.search).test('')) return invalid
    return { text: '', navEnabled: true }
  }
  const count = countSearchMatches(state, query)
  if (count.emptyOnly) return invalid
  return {
    text: formatLiveSearchCounter(count),
    navEnabled: count.total > 0,
    ...(count.capped && { hint: formatSearchCapHint() }),
  }
}

function isPressed(toggle: HTMLButtonElement): boolean {
  // The attribute is the one place where a toggle's state is kept: commit reads it here and
  // showQuery writes it.
  return toggle.ariaPressed === 'true'
}
