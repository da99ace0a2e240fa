/*
 * Runs the tools for selected text in a code editor and works out which of them the menus offer.
 * Each run reads the main selection, has shared code compute the result, and puts that below the
 * selection, in its place, into the pane's store or on the clipboard. Refusals and failures are
 * told in toasts. SHA-256 and the clipboard answer later, so the hash compares the text again
 * before it is inserted.
 */
import type { EditorView } from '@codemirror/view'
import { type DecodeResult, decodedName, decodeSelection } from '../../../shared/code/decode-text'
import {
  formatJsonSelection,
  isJsonSelection,
  unescapeJsonSelection,
} from '../../../shared/code/structured/json-selection'
import { LARGE_CODE_BODY_CHARS } from '../../../shared/limits'
import { hexOf, md5Hex } from '../../../shared/text/md5'
import {
  type PlainCaretTools,
  type PlainSelectionTools,
  translateCached,
  useToastStore,
} from '../../ui'
import { capsFor } from '../editor/capabilities'
import { linesOf } from '../editor/lines'
import { useCodeDecodeStore } from '../page/code-decode-store'

// What can be done with the selected text of any code editor.

// Longer selections are not read for menus, longer texts not decoded as a whole.
export const SELECTION_TOOLS_MAX_CHARS = 256 * 1024
/**
 * Counted in string units, not bytes. The menu and the run share this limit.
 */
export const HASH_SELECTION_MAX_CHARS = 4_000_000

// For the context menu: `text` is "" for a selection that is too long to be read.
export function buildPlainSelectionTools(text: string, length: number): PlainSelectionTools {
  // One text has one kind, so at most one decoding is offered. Hashing goes by `length` alone: a
  // selection of 300,000 characters comes with "" as its text and can still be hashed.
  const kind = decodeSelection(text)?.kind
  return {
    canDecodeJwt: kind === 'jwt',
    canDecodeBase64: kind === 'base64',
    canDecodeUrl: kind === 'url',
    canHash: length > 0 && length <= HASH_SELECTION_MAX_CHARS,
    canFormatJson: isJsonSelection(text),
    canUnescapeJson: unescapeJsonSelection(text, translateCached).ok,
  }
}

export function buildPlainCaretTools(language: string, docLength: number): PlainCaretTools {
  const { canFormat, canFold, isLog } = capsFor(language)
  // Above the limit neither formatting nor folding is offered, whatever the language can do; a
  // text of exactly that length still has both.
  const isLarge = docLength > LARGE_CODE_BODY_CHARS
  return { canFormatDoc: canFormat && !isLarge, canFold: canFold && !isLarge, isLog }
}

// On a line of its own, which is selected then.
export function insertBelowSelection(view: EditorView, text: string): void {
  const { doc, selection } = view.state
  const { empty, to } = selection.main
  // Whole lines are selected with the break behind them.
  const isAtLineStart = !empty && doc.lineAt(to).from === to
  // With "b\n" selected in "a\nb\nc" the selection ends at 4, the start of "c". Position 3 still
  // belongs to "b", so the text goes below "b". A bare caret at a line start stays with its own
  // line.
  const lineEnd = doc.lineAt(isAtLineStart ? to - 1 : to).to
  const insert = linesOf(`\n${text}`)
  // The selection leaves out the break that opens the insert: with a line end of 3 and the text
  // "Я" the insert is 2 long, and 4 to 5 is selected.
  view.dispatch({
    changes: { from: lineEnd, insert },
    selection: { anchor: lineEnd + 1, head: lineEnd + insert.length },
    scrollIntoView: true,
    userEvent: 'input',
  })
  view.focus()
}

export function runDecodeSelection(view: EditorView): void {
  const result = decodeOrWarn(selectedText(view))
  // The warning has been shown by then.
  if (!result) return
  insertBelowSelection(view, result.output)
  toast(
    'info',
    translateCached('decodedPane.decoded', { label: decodedName(result, translateCached) }),
  )
}

// Without a selection the whole text counts.
export function runDecodeToPane(view: EditorView, itemId: string): void {
  const { doc } = view.state
  // A text over the limit counts as empty, which leads to the request to select something. A
  // selection of blanks alone falls back to the whole text.
  const all = doc.length <= SELECTION_TOOLS_MAX_CHARS ? doc.toString() : ''
  const selected = selectedText(view)
  const result = decodeOrWarn(selected.trim() ? selected : all)
  if (result) useCodeDecodeStore.getState().show(itemId, result)
}

function decodeOrWarn(text: string): DecodeResult | null {
  const result = decodeSelection(text)
  // Blank text gets its own warning, so the user is not told that nothing was recognized where
  // nothing was chosen.
  if (!text.trim()) toast('warn', translateCached('codeToolbar.selectTextFirst'))
  else if (!result) toast('warn', translateCached('codeTools.decodeUnrecognized'))
  return result
}

export async function runHashSelection(view: EditorView, kind: 'md5' | 'sha256'): Promise<void> {
  // The range is kept from before the wait, to look at the same place afterwards.
  const { from, to } = view.state.selection.main
  const text = selectedText(view)
  if (!text) return toast('warn', translateCached('codeToolbar.selectTextFirst'))
  if (text.length > HASH_SELECTION_MAX_CHARS) return toast('warn', hashTooLargeText())
  const hash = kind === 'md5' ? md5Hex(text) : await sha256Hex(text)
  // Compares the old place with the old text: typing behind the range does no harm, while an edit
  // that shifts or alters it drops the hash. An editor closed in the meantime gets no insert
  // either.
  if (!view.dom.isConnected || view.state.sliceDoc(from, to) !== text) {
    return toast('warn', translateCached('codeTools.hashTextChanged'))
  }
  insertBelowSelection(view, `${kind}: ${hash}`)
  const algo = kind === 'md5' ? 'MD5' : 'SHA-256'
  toast('info', translateCached('codeTools.hashInserted', { algo }))
}

export function hashTooLargeText(): string {
  // The message speaks of millions: 4,000,000 becomes 4.
  return translateCached('codeTools.hashTooLarge', { limit: HASH_SELECTION_MAX_CHARS / 1_000_000 })
}

export function runFormatSelection(view: EditorView): void {
  const text = selectedText(view)
  const result = formatJsonSelection(text, translateCached)
  if (!result.ok) {
    toast('error', result.error)
    return
  }
  // A line chosen as a whole comes with its end, which belongs to the lines around it.
  const { main } = view.state.selection
  const from = main.from + (/^\s*\n/.exec(text)?.[0].length ?? 0)
  // For a selected "[1]\n" the end moves back by one, so the break stays and the next line is not
  // joined to the result.
  const to = main.to - (/\n\s*$/.exec(text)?.[0].length ?? 0)
  const insert = linesOf(result.text)
  view.dispatch({
    changes: { from, to, insert },
    selection: { anchor: from, head: from + insert.length },
    userEvent: 'input',
  })
  view.focus()
}

/**
 * Shortens the toast only; the clipboard gets the whole text.
 */
const SHOWN_UNESCAPED_CHARS = 140

export async function runUnescapeSelection(view: EditorView): Promise<void> {
  const result = unescapeJsonSelection(selectedText(view), translateCached)
  if (!result.ok) return toast('error', result.error)
  const { text } = result
  try {
    // Awaited inside the `try`, as a refused write is a rejected promise and would otherwise pass
    // for success.
    await navigator.clipboard.writeText(text)
  } catch {
    return toast('error', translateCached('noteCode.copyFailed'))
  }
  const shown =
    text.slice(0, SHOWN_UNESCAPED_CHARS) + (text.length > SHOWN_UNESCAPED_CHARS ? '…' : '')
  toast('info', `${translateCached('codeTools.unescapedCopied')}\n${shown}`)
}

async function sha256Hex(text: string): Promise<string> {
  // The digest is taken of the UTF-8 bytes.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return hexOf(new Uint8Array(digest))
}

/**
 * Line breaks come out as the editor's own separator, so "\r\n" is hashed as "\r\n" where the
 * editor is set to it.
 */
function selectedText({ state }: EditorView): string {
  const { from, to } = state.selection.main
  return state.sliceDoc(from, to)
}

function toast(level: 'info' | 'warn' | 'error', message: string): void {
  useToastStore.getState().push(message, level)
}
