/*
 * Builds the controls of a code block: menus for language and diagram kind, action buttons and a
 * search panel. Most presses go outward, to the hooks for what the block stores and its preview,
 * or to the place for maximizing, comparing, unwrapping and turning into a page. The resulting
 * state comes back through the show methods, which set captions, icons, ARIA states and
 * visibility. The language last shown is kept here, because the language menu and formatting read
 * it, so showLanguage has to run before either is of use.
 */
import type { EditorView } from '@codemirror/view'
import { noteCodeLangLabel } from '../../../../shared/code/detection/labels'
import { NOTE_CODE_LANGUAGES } from '../../../../shared/code/languages'
import { MERMAID_TEMPLATE_CATALOG, templateSource } from '../../../../shared/code/mermaid-templates'
import { MERMAID_RENDER_MAX_CHARS } from '../../../../shared/limits'
import { DEFAULT_LOCALE } from '../../../../shared/settings/record'
import {
  box,
  CHEVRON_DOWN,
  CHEVRON_RIGHT,
  CHEVRON_UP,
  capsFor,
  createNoteCodeSearchUi,
  createSmallToolbarButton,
  createToolbarDivider,
  createToolbarGroup,
  nameControl,
  prettyPrintStructured,
  stroke,
  wireNoteCodeSearch,
} from '../../../text-editor'
import { readCachedLocale, showFocusedWhole, translateCached as t } from '../../../ui'
import { wireNoteCodeCopyButton } from './copy-button'
import type { CodePlace, NoteCodeHooks } from './hooks'
import { createNoteCodeMenu } from './menu'
import type { PreviewState } from './preview'
import { isNoteCodePlaceholderDocument } from './source'

/**
 * The minimize icon has no button of its own: showMaximized swaps it into the maximize button.
 */
const icons = {
  format: stroke(
    'M8 3H7a2 2 0 0 0-2 2v5a2 2 0 0 1-2 2 2 2 0 0 1 2 2v5a2 2 0 0 0 2 2h1M16 3h1a2 2 0 0 1 2 2v5a2 2 0 0 0 2 2 2 2 0 0 0-2 2v5a2 2 0 0 1-2 2h-1',
  ),
  search: stroke('M18 11a7 7 0 1 1-14 0a7 7 0 0 1 14 0M16 16l4.5 4.5'),
  unwrap: stroke('M13 4v16M17 4v16M19 4H9.5a4.5 4.5 0 0 0 0 9H13'),
  toPage: stroke(
    'M4 8V4a2 2 0 0 1 2-2h9l5 5v13a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2v-3M2 12h10m-3-3 3 3-3 3',
  ),
  preview: stroke(
    'M2 12s3.5-7 10-7 10 7 10 7-3.5 7-10 7-10-7-10-7M15 12a3 3 0 1 1-6 0 3 3 0 0 1 6 0',
  ),
  compare: stroke('M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2M12 4v16'),
  differences: stroke(
    'M8 18.5a2.5 2.5 0 1 1-5 0a2.5 2.5 0 0 1 5 0M21 5.5a2.5 2.5 0 1 1-5 0a2.5 2.5 0 0 1 5 0M5.5 16V8.5a3 3 0 0 1 3-3H12M18.5 8v7.5a3 3 0 0 1-3 3H12',
  ),
  maximize: stroke('M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5'),
  minimize: stroke('M9 4v5H4M20 9h-5V4M15 20v-5h5M4 15h5v5'),
  copy: stroke(
    'M10 8h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H10a2 2 0 0 1-2-2V10a2 2 0 0 1 2-2M4 16a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2',
  ),
}

/**
 * The caller puts the element in place and calls the show methods at the start and after each
 * change, since creation sets no language, fold or preview state.
 */
export interface NoteCodeToolbar {
  element: HTMLElement
  showLanguage(language: string): void
  showCollapsed(isCollapsed: boolean): void
  showPreview(state: PreviewState): void
  showMaximized(isMaximized: boolean): void
  showDifferences(isShown: boolean): void
  destroy(): void
}

/**
 * The editor comes as a function and is asked for at the moment of a press or a copy, so no
 * reference to one editor is held here.
 */
export function createNoteCodeToolbar(
  block: HTMLElement,
  getCode: () => EditorView,
  hooks: NoteCodeHooks,
  place: CodePlace,
): NoteCodeToolbar {
  // Empty until showLanguage runs; until then a press on format does nothing, as '' is neither
  // json nor xml.
  let language = ''
  const languages = createNoteCodeMenu(block, {
    name: 'lang',
    role: 'listbox',
    label: t('noteCode.languageLabel'),
    choices: NOTE_CODE_LANGUAGES.map(id => ({ id, label: noteCodeLangLabel(id, t) ?? id })),
    current: () => language,
    // Choosing doesn't touch the caption or the variable above. Both follow when showLanguage is
    // called with the new language.
    onChoose: id => hooks.syncAttrs({ language: id, langPinned: true }),
  })
  const kinds = createNoteCodeMenu(block, {
    name: 'kind',
    role: 'menu',
    label: t('noteCode.diagramKind'),
    choices: MERMAID_TEMPLATE_CATALOG,
    // The template is written in the cached locale, or in the default one when none is cached. An
    // id that isn't in the catalog changes nothing.
    onChoose: id => {
      const template = MERMAID_TEMPLATE_CATALOG.find(each => each.id === id)
      if (!template) return
      hooks.replaceSource(templateSource(template, readCachedLocale() ?? DEFAULT_LOCALE))
    },
  })
  // This caption is set once, since the menu offers templates to insert and has no current choice;
  // the caption of the language menu follows showLanguage.
  kinds.setCaption(t('noteCode.diagramKind'))
  const format = button('format', icons.format, () =>
    formatNoteCodeBlock(getCode(), language, hooks),
  )
  // The place may lack unwrapToText or convertToPage. The calls are optional for that reason, and
  // the buttons are hidden below.
  const unwrap = button('unwrap', icons.unwrap, () => place.unwrapToText?.())
  const toPage = button('to-page', icons.toPage, () => place.convertToPage?.())
  const copy = createSmallToolbarButton('copy', t('noteCode.copy'), icons.copy)
  const preview = button('preview', icons.preview, hooks.togglePreview)
  // The button's own aria-expanded is the state: 'true' means open, so a press asks for collapsed:
  // true. Before showCollapsed has set it, a press would ask for false.
  const collapse = button('collapse', CHEVRON_DOWN, () =>
    hooks.syncAttrs({ collapsed: collapse.ariaExpanded === 'true' }),
  )
  // Here the place is asked for the state at each press, so the button needn't remember it.
  const maximize = button('maximize', icons.maximize, () =>
    place.setMaximized(!place.isMaximized()),
  )
  unwrap.hidden = !place.unwrapToText
  toPage.hidden = !place.convertToPage
  const search = createNoteCodeSearchUi({
    search: icons.search,
    prev: CHEVRON_UP,
    next: CHEVRON_DOWN,
  })
  // Present when the block is shown as a comparison. Without it the three difference buttons are
  // still created, but they are left out of the row.
  const { differences } = place
  const compare = button('compare', icons.compare, place.toggleCompare)
  const diff = button('diff', icons.differences, () => differences?.toggle())
  const diffPrev = button('diff-prev', CHEVRON_UP, () => differences?.step(-1))
  const diffNext = button('diff-next', CHEVRON_DOWN, () => differences?.step(1))
  // In a comparison the same button closes it, so its name and look change once, at creation.
  if (differences) {
    compare.classList.add('note-code-compare-btn--active')
    nameControl(compare, t('noteCode.compareClose'))
  }
  const actions = box(
    'note-code-toolbar-actions row-fade',
    createToolbarGroup('note-code-toolbar-group', format),
    createToolbarGroup(
      'note-code-toolbar-group',
      compare,
      ...(differences ? [box('note-code-compare-actions', diff, diffPrev, diffNext)] : []),
    ),
    search.group,
    createToolbarDivider(),
    createToolbarGroup('note-code-toolbar-group', unwrap, toPage, copy),
  )
  actions.addEventListener('focusin', showFocusedWhole)
  const row = box(
    'note-code-toolbar-row',
    languages.group,
    kinds.group,
    actions,
    preview,
    maximize,
    collapse,
  )
  const element = box('note-code-toolbar', row, search.panel)
  // The caret of the page stays out of it, and that of the code where it is.
  element.addEventListener('mousedown', event => {
    // Preventing the default of a mousedown keeps focus and selection where they are. Inputs are
    // exempt, or a click could not put the caret into a search field.
    if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
  })
  wireNoteCodeSearch(block, search, getCode)
  // The blank lines that an empty block shows are not its content: a document of nothing but those
  // line breaks is copied as ''.
  wireNoteCodeCopyButton(copy, () => {
    const text = getCode().state.doc.toString()
    return isNoteCodePlaceholderDocument(text) ? '' : text
  })

  return {
    element,
    // For a language without diagrams the kind menu is hidden and also closed, so that an open
    // list doesn't outlive its button.
    showLanguage(next) {
      language = next
      languages.setCaption(noteCodeLangLabel(next, t) ?? next)
      const { canFormat, isDiagramPreview } = capsFor(next)
      format.hidden = !canFormat
      kinds.group.hidden = !isDiagramPreview
      if (!isDiagramPreview) kinds.close()
    },
    // aria-expanded is more than a label here, as the next press on the button reads it. A folded
    // block offers no maximizing.
    showCollapsed(isCollapsed) {
      collapse.innerHTML = isCollapsed ? CHEVRON_RIGHT : CHEVRON_DOWN
      collapse.ariaExpanded = String(!isCollapsed)
      nameControl(collapse, t(isCollapsed ? 'noteCode.expand' : 'noteCode.collapse'))
      maximize.hidden = isCollapsed
    },
    // A null kind means there is nothing to preview and hides the button. Too large a diagram
    // leaves it visible but disabled, with the reason in its name.
    showPreview(state) {
      preview.hidden = state.kind === null
      preview.disabled = state.isTooLarge
      preview.ariaPressed = String(state.mode !== 'source')
      nameControl(preview, previewName(state))
    },
    showMaximized(isMaximized) {
      maximize.innerHTML = isMaximized ? icons.minimize : icons.maximize
      maximize.ariaPressed = String(isMaximized)
      nameControl(maximize, t(isMaximized ? 'noteCode.minimize' : 'noteCode.maximize'))
    },
    // The two stepping buttons are offered while the differences are highlighted, and hidden
    // otherwise.
    showDifferences(isShown) {
      diff.classList.toggle('note-code-diff-btn--active', isShown)
      diff.ariaPressed = String(isShown)
      nameControl(diff, t(isShown ? 'noteCode.diffHide' : 'noteCode.diffHighlight'))
      diffPrev.hidden = !isShown
      diffNext.hidden = !isShown
    },
    // A menu may still be open when the block goes away.
    destroy() {
      languages.close()
      kinds.close()
    },
  }
}

/**
 * The size limit is checked first, so its message wins whatever the mode. Any mode other than
 * 'source' counts as shown, and the name then offers to hide the preview.
 */
function previewName({ kind, mode, isTooLarge }: PreviewState): string {
  const isShown = mode !== 'source'
  if (isTooLarge) {
    const limit = MERMAID_RENDER_MAX_CHARS.toLocaleString('ru-RU')
    return t('noteCode.diagramTooLarge', { limit })
  }
  if (kind === 'diagram') return t(isShown ? 'noteCode.diagramHide' : 'noteCode.diagramShow')
  return t(isShown ? 'noteCode.previewHide' : 'noteCode.previewShow')
}

/**
 * Names at creation. Buttons with two states, such as maximize or diff, are renamed by the show
 * methods.
 */
const names = {
  format: 'noteCode.format',
  unwrap: 'noteCode.unwrapText',
  'to-page': 'noteCode.toPage',
  compare: 'noteCode.compare',
  diff: 'noteCode.diffHighlight',
  'diff-prev': 'noteCode.diffPrev',
  'diff-next': 'noteCode.diffNext',
  preview: 'noteCode.previewShow',
  maximize: 'noteCode.maximize',
  collapse: 'noteCode.collapse',
} as const

/**
 * The action serves both as the button's key and as the index into the names, so a new button
 * needs an entry there. Whatever the press returns is ignored, as with the boolean from
 * formatting.
 */
function button(action: keyof typeof names, icon: string, press: () => void): HTMLButtonElement {
  const element = createSmallToolbarButton(action, t(names[action]), icon)
  element.addEventListener('click', event => {
    event.preventDefault()
    press()
  })
  return element
}

// Answers whether the text was one that can be set in order.
export function formatNoteCodeBlock(
  code: EditorView,
  language: string,
  hooks: NoteCodeHooks,
): boolean {
  // Checked here too, although the toolbar hides the button by capsFor, because the function is
  // exported and the language may be any string.
  if (language !== 'json' && language !== 'xml') return false
  // Text that can't be parsed is left as it is, and the focus doesn't move.
  const formatted = prettyPrintStructured(code.state.doc.toString(), language)
  if (!formatted.ok) return false
  // The new text goes through the hooks and is not dispatched to the editor here.
  hooks.replaceSource(formatted.text)
  code.focus()
  return true
}
