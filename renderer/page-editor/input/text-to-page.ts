import { type Node, Slice } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { createOperations, type RequestOptions } from '../../items'
import { useCodePreviewStore } from '../../text-editor'
import { translateCached, useToastStore } from '../../ui'
import { putOver } from './across-cells'
import type { PageTextLanguage } from './classify-paste'
import { plainLines } from './marker-lines'

const PAGE_EXT: Record<PageTextLanguage, string> = {
  markdown: '.md',
  html: '.html',
  xml: '.xml',
  yaml: '.yaml',
  json: '.json',
  log: '.log',
  plain: '.txt',
}

// Makes a page of pasted text. `range`: where it stands here; it leaves when the page is
// there, and only if nobody has touched it since.
export async function moveTextToPage(
  view: EditorView,
  range: { from: number; to: number; takeBack(tr: Transaction): Transaction } | null,
  text: string,
  language: PageTextLanguage,
  sourceItemId: string | null,
): Promise<void> {
  const { doc } = view.state
  await openTextAsMarkupPage(text, language, {
    ...(sourceItemId && { sourceItemId }),
    onCreated() {
      if (!range) return
      const isUntouched = !view.isDestroyed && view.state.doc.eq(doc)
      const isWhole =
        isUntouched && holdsSameText(doc.textBetween(range.from, range.to, '\n', '\n'), text)
      if (isWhole && isLosslessTextRange(doc, range.from, range.to)) {
        view.dispatch(range.takeBack(view.state.tr))
        return
      }
      const kept = translateCached('pasteSuggestion.pageCreatedOriginalKept')
      useToastStore.getState().push(kept, 'info')
    },
  })
}

export async function openTextAsMarkupPage(
  text: string,
  language: PageTextLanguage,
  { onCreated, ...options }: Pick<RequestOptions, 'onCreated' | 'sourceItemId'> = {},
): Promise<void> {
  await createOperations.requestCreate('note', {
    ...options,
    title: translateCached('markupPage.pastedTitle') + PAGE_EXT[language],
    templateBody: text,
    bodyFormat: 'text',
    onCreated() {
      // The new text page opens with its preview beside the text.
      if (language === 'markdown' || language === 'html') {
        useCodePreviewStore.getState().requestPendingMode('split')
      }
      onCreated?.()
    },
  })
}

// What a program copies as text may be less than what it copies for a page. Only empty
// lines may be missing.
function holdsSameText(shown: string, text: string): boolean {
  const plain = (lines: string) => lines.replace(/[\r\n]+/g, '\n').trim()
  return plain(shown) === plain(text)
}

// Nothing in it but letters: the page of text holds all of it.
function isLosslessTextRange(doc: Node, from: number, to: number): boolean {
  let isPlain = true
  doc.nodesBetween(from, to, node => {
    const isLine = node.type.name === 'paragraph' && !node.attrs.align && !node.attrs.anchorId
    isPlain &&=
      node.marks.length === 0 && (node.isText || isLine || node.type.name === 'hard_break')
    return isPlain
  })
  return isPlain
}

export function insertPlainText(view: EditorView, text: string): void {
  view.dispatch(putOver(view.state, new Slice(plainLines(text), 1, 1)))
  view.focus()
}
