import type { NodeSpec } from 'prosemirror-model'
import { NOTE_CODE_LANGUAGES } from '../../code/languages'

export const CODE_BLOCK_CLASS = 'note-code-block'
export const CODE_STORE_CLASS = 'note-code-source-store'

export interface CodeBlockAttrs {
  language: string
  source: string
  folds: string | null
  langPinned: boolean
  collapsed: boolean
}

// The code itself stands in the store; older forms kept it in an attribute, a field or a `code`
// element, and its language in a class.
export function parseCodeBlockAttrs(element: Element): CodeBlockAttrs {
  const source =
    element.querySelector(`.${CODE_STORE_CLASS}`)?.textContent ??
    element.getAttribute('data-source') ??
    element.querySelector('.note-code-input')?.textContent ??
    element.querySelector('code')?.textContent ??
    (element.firstElementChild ? '' : element.textContent) ??
    ''
  // Part of a class name: with a blank in it, it would bring classes of its own.
  const language =
    element.getAttribute('data-lang') ??
    NOTE_CODE_LANGUAGES.find(name => element.classList.contains(`note-code-${name}`)) ??
    ''
  return {
    language: /^\S+$/.test(language) ? language : 'plaintext',
    source: source.replace(/\r\n?/g, '\n'),
    folds: element.getAttribute('data-code-folds'),
    langPinned: element.hasAttribute('data-lang-pinned'),
    collapsed: element.getAttribute('data-collapsed') === 'true',
  }
}

export const codeBlock: NodeSpec = {
  group: 'block',
  traits: { fillsWidth: true },
  attrs: {
    language: { default: 'plaintext' },
    source: { default: '' },
    folds: { default: null },
    langPinned: { default: false },
    collapsed: { default: false },
  },
  parseDOM: [
    { tag: `div.${CODE_BLOCK_CLASS}`, getAttrs: parseCodeBlockAttrs },
    { tag: `pre.${CODE_BLOCK_CLASS}`, getAttrs: parseCodeBlockAttrs },
  ],
  toDOM: ({ attrs }) => [
    'div',
    {
      class: `${CODE_BLOCK_CLASS} note-code-${attrs.language}`,
      'data-lang': attrs.language,
      'data-source': attrs.source,
      'data-lang-pinned': attrs.langPinned ? 'true' : null,
      'data-code-folds': attrs.folds || null,
      'data-collapsed': attrs.collapsed ? 'true' : null,
    },
    ['span', { class: CODE_STORE_CLASS }, attrs.source],
  ],
}
