import type { NodeSpec } from 'prosemirror-model'
import { escapeAttribute, escapeText } from '../html-text'
import { CODE_BLOCK_CLASS, CODE_STORE_CLASS, parseCodeBlockAttrs } from './code-block'

const PRESERVED_ATTR = 'data-zelkora-preserved-html'
const COMPARE_CLASS = 'note-code-compare'

// Two code panes side by side, kept as markup. Nothing of a foreign element is taken
// over but the panes and the attributes known here: the markup is shown as it stands.
function compareHtml(wrapper: Element): string {
  const panes = [...wrapper.querySelectorAll(`.${CODE_BLOCK_CLASS}`)].slice(0, 2)
  if (panes.length === 0) return ''
  const isDiffShown = wrapper.getAttribute('data-diff-active') === 'true'
  const diffIndex = /^\d{1,6}$/.exec(wrapper.getAttribute('data-diff-index') ?? '')?.[0]
  return element(
    {
      class: COMPARE_CLASS,
      contenteditable: 'false',
      'data-diff-active': isDiffShown ? 'true' : null,
      'data-diff-index': isDiffShown && diffIndex ? diffIndex : null,
    },
    panes.map(paneHtml).join(''),
  )
}

function paneHtml(pane: Element): string {
  const { language, source, langPinned, collapsed } = parseCodeBlockAttrs(pane)
  return element(
    {
      class: `${CODE_BLOCK_CLASS} note-code-${language}`,
      contenteditable: 'false',
      spellcheck: 'false',
      'data-lang': language,
      'data-collapsed': String(collapsed),
      'data-folds': pane.getAttribute('data-folds') || null,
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
  attrs: { html: { default: '' } },
  parseDOM: [
    {
      tag: `div.${COMPARE_CLASS}`,
      getAttrs: element => {
        const html = compareHtml(element)
        return html ? { html } : false
      },
    },
    // The form in which the editor copies the block.
    {
      tag: `div[${PRESERVED_ATTR}]`,
      getAttrs: marker => {
        const holder = marker.ownerDocument.implementation.createHTMLDocument('').body
        holder.innerHTML = marker.getAttribute(PRESERVED_ATTR) ?? ''
        const wrapper = holder.querySelector(`.${COMPARE_CLASS}`)
        const html = wrapper ? compareHtml(wrapper) : ''
        return html ? { html } : false
      },
    },
  ],
  toDOM: ({ attrs }) => ['div', { [PRESERVED_ATTR]: attrs.html }],
}
