import { decodeHTMLStrict } from 'entities'
import type { NodeSpec } from 'prosemirror-model'
import { escapeAttribute, escapeText } from '../html-text'
import { isCleanNoteHtml } from '../note-sanitizer'
import {
  CODE_BLOCK_CLASS,
  CODE_STORE_CLASS,
  type CodeBlockAttrs,
  parseCodeBlockAttrs,
} from './code-block'

export const PRESERVED_ATTR = 'data-zelkora-preserved-html'
export const COMPARE_CLASS = 'note-code-compare'

// Two panes of code side by side. They are kept as markup; nothing of a foreign element is
// taken over but the panes and the attributes known here.
export interface Comparison {
  panes: readonly [left: CodeBlockAttrs, right: CodeBlockAttrs]
  isDiffShown: boolean
  // The difference that was looked at last, counted from 0.
  diffIndex: number | null
}

// As it is written below, and nothing else that a page would run or load.
export function isComparisonHtml(html: string): boolean {
  const isOne = html.startsWith(`<div class="${COMPARE_CLASS}"`)
  return isOne && isCleanNoteHtml(html.replaceAll(' spellcheck="false"', ''))
}

// The texts of both panes, for whoever has no DOM.
export function comparedCode(html: string): Pick<CodeBlockAttrs, 'language' | 'source'>[] {
  return [...html.matchAll(PANE)].map(([, language = '', source = '']) => ({
    language,
    source: decodeHTMLStrict(source),
  }))
}
const PANE =
  /<div class="note-code-block[^>]* data-lang="([^"]*)"[^>]*>(?:<span[^>]*>([^<]*)<\/span>)?/g

// In the form in which the editor copies it.
export function preservedHtml(html: string): string {
  return `<div ${PRESERVED_ATTR}="${escapeAttribute(html)}"></div>`
}

export function emptyPane(language: string): CodeBlockAttrs {
  return { language, source: '', folds: null, langPinned: false, collapsed: false }
}

export function comparisonHtml({ panes, isDiffShown, diffIndex }: Comparison): string {
  return element(
    {
      class: COMPARE_CLASS,
      contenteditable: 'false',
      'data-diff-active': isDiffShown ? 'true' : null,
      'data-diff-index': isDiffShown && diffIndex !== null ? String(diffIndex) : null,
    },
    panes.map(paneHtml).join(''),
  )
}

// Read in an inert document, where nothing of it loads or runs.
export function parseComparison(html: string, document: Document): Comparison | null {
  const holder = document.implementation.createHTMLDocument('').body
  holder.innerHTML = html
  const wrapper = holder.querySelector(`.${COMPARE_CLASS}`)
  return wrapper && readComparison(wrapper)
}

function readComparison(wrapper: Element): Comparison | null {
  const [left, right] = [...wrapper.querySelectorAll(`.${CODE_BLOCK_CLASS}`)].map(readPane)
  if (!left) return null
  const diffIndex = /^\d{1,6}$/.exec(wrapper.getAttribute('data-diff-index') ?? '')?.[0]
  return {
    panes: [left, right ?? emptyPane(left.language)],
    isDiffShown: wrapper.getAttribute('data-diff-active') === 'true',
    diffIndex: diffIndex ? Number(diffIndex) : null,
  }
}

function readPane(pane: Element): CodeBlockAttrs {
  return { ...parseCodeBlockAttrs(pane), folds: pane.getAttribute('data-folds') || null }
}

function paneHtml({ language, source, folds, langPinned, collapsed }: CodeBlockAttrs): string {
  return element(
    {
      class: `${CODE_BLOCK_CLASS} note-code-${language}`,
      contenteditable: 'false',
      spellcheck: 'false',
      'data-lang': language,
      'data-collapsed': String(collapsed),
      'data-folds': folds || null,
      'data-lang-pinned': langPinned ? 'true' : null,
    },
    source ? `<span class="${CODE_STORE_CLASS}">${escapeText(source)}</span>` : '',
  )
}

function element(attributes: Record<string, string | null>, content: string): string {
  const text = Object.entries(attributes)
    .filter(([, value]) => value !== null)
    .map(([name, value]) => ` ${name}="${escapeAttribute(value ?? '')}"`)
  return `<div${text.join('')}>${content}</div>`
}

export const htmlBlock: NodeSpec = {
  group: 'block',
  traits: { fillsWidth: true, toldAs: 'вставка' },
  attrs: { html: { default: '' } },
  parseDOM: [
    {
      tag: `div.${COMPARE_CLASS}`,
      getAttrs: element => {
        const comparison = readComparison(element)
        return comparison ? { html: comparisonHtml(comparison) } : false
      },
    },
    // The form in which the editor copies the block.
    {
      tag: `div[${PRESERVED_ATTR}]`,
      getAttrs: marker => {
        const html = marker.getAttribute(PRESERVED_ATTR) ?? ''
        const comparison = parseComparison(html, marker.ownerDocument)
        return comparison ? { html: comparisonHtml(comparison) } : false
      },
    },
  ],
  toDOM: ({ attrs }) => ['div', { [PRESERVED_ATTR]: attrs.html }],
}
