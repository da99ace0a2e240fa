/*
 * Offers to turn a freshly pasted text into a code block or a page of text, by a button behind it
 * that goes away after five seconds. `handlePaste` only classifies the text and lets the paste go
 * on; the transaction marked `paste` then turns that into the chip in the plugin state, from which
 * the button, the keys and the timer all work. Enter or a press on the button takes the paste back
 * and puts the new form in its place, or hands the text to a page. A text over the size limit
 * never gets that far: a question comes first.
 */
import { Plugin, PluginKey, Selection, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { detectContent } from '../../../shared/code/sniffing/detect-content'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { itemById, refuseIfBodyOverCap, useItemsStore } from '../../items'
import { confirmAction } from '../../shell'
import { decimalText, translateCached } from '../../ui'
import { holdKeysOfQuestion } from '../../workspace'
import { NOTE_PASTE_PAGE_CHARS } from '../clipboard-grid'
import { insertBlock } from '../commands'
import { holdsOnlyText, isBlankDoc } from '../core/document-rules'
import { readCaretAlone } from '../core/late-caret'
import {
  classifyPaste,
  type PageTextLanguage,
  type PasteSuggestion,
  pageLanguageForDetected,
} from './classify-paste'
import { flipPageToText } from './flip-page'
import { insertPlainText, moveTextToPage } from './text-to-page'

// Behind a pasted text that is code, data or Markdown stands for a moment what it could
// become: one press of Enter makes it that.

interface PasteChip {
  suggestion: PasteSuggestion
  /**
   * What the clipboard held. Blocks and pages are made from this, not from the text in the
   * document.
   */
  text: string
  /**
   * Both are positions in the document just after the paste. They are not mapped later, since a
   * change that could shift them removes the chip.
   */
  from: number
  to: number
  // The page was empty: it becomes a page of text itself.
  flipsPage: boolean
  /**
   * Undoes the paste within the given transaction and leaves the caret where it went in.
   */
  takeBack(tr: Transaction): Transaction
}

const pasteSuggestionKey = new PluginKey<PasteChip | null>('zelkora-paste-suggestion')
const CHIP_MS = 5000
const DETECTED_CHARS = 65_536

// What has paragraphs, headings or words in bold would lose them.
const FORMATTED = /<(?:p|h[1-6]|li|b|strong|i|em|a|table|blockquote)\b/i

export function pasteSuggestionPlugin(itemId: string | null): Plugin {
  // Carries the result from `handlePaste` to the transaction of the same paste, which uses it up.
  let pending: { suggestion: PasteSuggestion; text: string } | null = null
  // A page with a lock gives nothing away to pages without one.
  const isLocked = () => itemById(useItemsStore.getState().items, itemId ?? '')?.locked === true

  return new Plugin<PasteChip | null>({
    key: pasteSuggestionKey,
    state: {
      init: () => null,
      apply(tr, chip, before) {
        if (tr.getMeta(pasteSuggestionKey) === 'dismiss') return null
        if (tr.getMeta('paste') && pending) {
          const { suggestion, text } = pending
          pending = null
          // Mapped with -1, the start stays in front of what was inserted, while the caret stands
          // behind it: ten letters pasted into a line at 5 give `from` 5 and `to` 15.
          const from = tr.mapping.map(before.selection.from, -1)
          const to = tr.selection.from
          const isPage = suggestion.becomes === 'page'
          const flipsPage = isPage && itemId !== null && isBlankDoc(before.doc)
          // A lock rules out only moving the text to another page. Flipping the page itself or
          // making a block keeps it inside.
          const isOffered =
            to > from && holdsOnlyText(tr.doc, from, to) && !(isPage && !flipsPage && isLocked())
          const takeBack = (now: Transaction) => withoutPaste(now, tr, before.selection)
          return isOffered ? { suggestion, text, from, to, flipsPage, takeBack } : null
        }
        // Moving the caret keeps the chip, and typing removes it. An appended change may stay if
        // it begins at `chip.to` or behind it, as the positions then still hold.
        const isLeft = !tr.docChanged || (chip !== null && isLineBelow(tr, chip.to))
        return isLeft ? chip : null
      },
    },
    view: () => dismissLater(),
    props: {
      handlePaste(view, event) {
        const text = event.clipboardData?.getData('text/plain') ?? ''
        if (text.length > NOTE_PASTE_PAGE_CHARS) {
          void askForHugePaste(view, text, itemId)
          return true
        }
        const html = event.clipboardData?.getData('text/html') ?? ''
        // Null also replaces an older result, so a formatted paste can't get the suggestion of an
        // earlier one.
        const suggestion = FORMATTED.test(html) ? null : classifyPaste(text)
        pending = suggestion && { suggestion, text }
        return false
      },
      handleKeyDown(view, event) {
        const chip = pasteSuggestionKey.getState(view.state)
        // While a composition runs, Enter and Escape belong to the input method.
        if (!chip || view.composing) return false
        if (event.key === 'Escape') {
          event.stopPropagation()
          view.dispatch(dismiss(view.state.tr))
          return true
        }
        const { empty, from } = view.state.selection
        const isPlainEnter =
          event.key === 'Enter' &&
          !(event.shiftKey || event.ctrlKey || event.metaKey || event.altKey)
        // Both ends count: with a chip from 5 to 15, Enter at 15 accepts it, and at 16 it makes a
        // new line as usual.
        if (!isPlainEnter || !empty || from < chip.from || from > chip.to) return false
        applySuggestion(view, chip, itemId)
        return true
      },
      decorations(state) {
        const chip = pasteSuggestionKey.getState(state)
        if (!chip) return null
        // This function is a new one at each call, so without the `key` ProseMirror would draw the
        // button again with every update. Side 1 puts it behind the caret at `chip.to`.
        const widget = Decoration.widget(chip.to, view => chipElement(view, chip, itemId), {
          side: 1,
          ignoreSelection: true,
          key: `zelkora-paste-chip-${chip.from}-${chip.to}`,
        })
        return DecorationSet.create(state.doc, [widget])
      },
    },
  })
}

// A page that ends with a list gets a line of its own behind it.
function isLineBelow(tr: Transaction, end: number): boolean {
  // Null means that nothing differs.
  const start = tr.before.content.findDiffStart(tr.doc.content)
  return tr.getMeta('appendedTransaction') !== undefined && (start ?? 0) >= end
}

// Lines that were pasted into a frame or a list may have torn it in two.
function withoutPaste(tr: Transaction, paste: Transaction, before: Selection): Transaction {
  // Last step first, each inverted with the document that it was applied to; `docs[at]` is the one
  // before step `at`.
  for (const [at, step] of [...paste.steps.entries()].reverse()) {
    tr.step(step.invert(paste.docs[at] ?? paste.before))
  }
  // What was selected before comes back with the inverted steps. It is deleted again, because the
  // new block replaces it just as the paste did.
  return tr.setSelection(Selection.fromJSON(tr.doc, before.toJSON())).deleteSelection()
}

function dismiss(tr: Transaction): Transaction {
  return tr.setMeta(pasteSuggestionKey, 'dismiss')
}

function dismissLater() {
  let shown: PasteChip | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    update(view: EditorView) {
      const chip = pasteSuggestionKey.getState(view.state) ?? null
      // The same object means the same chip: its time runs on and doesn't start anew with each
      // update.
      if (chip === shown) return
      shown = chip
      clearTimeout(timer)
      if (!chip) return
      timer = setTimeout(() => {
        // Comes before `view.state` is read, so that the transaction starts from the state this
        // leaves.
        readCaretAlone(view)
        view.dispatch(dismiss(view.state.tr))
      }, CHIP_MS)
    },
    destroy: () => clearTimeout(timer),
  }
}

function chipElement(view: EditorView, chip: PasteChip, itemId: string | null): HTMLElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'zelkora-paste-chip'
  button.contentEditable = 'false'
  const label = chip.flipsPage ? 'palette.toCodePage' : chip.suggestion.label
  button.textContent = `${translateCached(label)} ⏎`
  button.addEventListener('mousedown', event => {
    // Keeps the press from taking the focus and the selection out of the text.
    event.preventDefault()
    applySuggestion(view, chip, itemId)
  })
  return button
}

function applySuggestion(view: EditorView, chip: PasteChip, itemId: string | null): void {
  const { suggestion, text, from, to, flipsPage, takeBack } = chip
  // The chip goes first, whatever follows. Each later step has to read `view.state` anew, since
  // this dispatch replaces it.
  view.dispatch(dismiss(view.state.tr))
  if (suggestion.becomes === 'page') {
    // If the text is refused, it stays in the page as it was pasted.
    if (refuseIfBodyOverCap('', text)) return
    if (flipsPage && itemId) void flipPageToText(itemId, text, true)
    else
      void moveTextToPage(
        view,
        { from, to, takeBack },
        text,
        suggestion.language as PageTextLanguage,
        itemId,
      )
    return
  }
  // As it was copied, with the empty lines that the paragraphs have lost.
  const source = text.replace(/\r\n?/g, '\n')
  const block = zelkoraSchema.node('code_block', { language: suggestion.language, source })
  // Taking back and inserting share one transaction, so the page never stands there with neither
  // text nor block.
  const tr = takeBack(view.state.tr)
  const { $from } = tr.selection
  // A list of tasks holds no code.
  const at = $from.parent.type.name === 'checklist_item' ? $from.after(-1) : $from.pos
  view.dispatch(insertBlock(tr, block, at))
  view.focus()
}

// So much text makes a document slow: the user decides before it stands there.
async function askForHugePaste(
  view: EditorView,
  text: string,
  itemId: string | null,
): Promise<void> {
  const t = translateCached
  const flipsPage = itemId !== null && isBlankDoc(view.state.doc)
  // Counts characters, not bytes: 2,621,440 of them give 2.5.
  const sizeMb = decimalText(text.length / 1024 / 1024, 1)
  const writeHeldKeys = holdKeysOfQuestion()
  const answer = await confirmAction({
    title: t('pasteSuggestion.hugeTitle'),
    message: t(flipsPage ? 'pasteSuggestion.hugeFlipMessage' : 'pasteSuggestion.hugeMessage', {
      sizeMb,
    }),
    confirmLabel: t(flipsPage ? 'palette.toCodePage' : 'pasteSuggestion.createPlainPage'),
    cancelLabel: t('pasteSuggestion.pasteAsIs'),
  })
  // Only a plain false pastes the text. An answer that is neither true nor false leaves the page
  // as it is. The editor may have closed while the question stood open.
  if (answer === false && !view.isDestroyed) insertPlainText(view, text)
  else if (answer && flipsPage && !refuseIfBodyOverCap('', text)) {
    await flipPageToText(itemId, text, false)
  }
  // Runs after every answer, behind the inserted text or the flipped page, but before the text
  // moves to a page of its own.
  await writeHeldKeys()
  if (answer && !flipsPage) {
    // The start is enough to tell the language and keeps the effort bounded; the whole text is
    // still moved. The null range says that nothing of it stands in this page yet.
    const language = pageLanguageForDetected(detectContent(text.slice(0, DETECTED_CHARS)))
    await moveTextToPage(view, null, text, language, null)
  }
}
