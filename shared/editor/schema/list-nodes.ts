import type { NodeSpec } from 'prosemirror-model'
import { keepingLastBlanks } from './last-blanks'

export const CHECKLIST_CLASS = 'note-checklist'

// Any whole number that a list can begin with; everything else counts from one.
export function normalizeOrderedListStart(text: string | null | undefined): number {
  const start = /^\s*\d{1,9}\s*$/.test(text ?? '') ? Number(text) : 1
  return start
}

// By what a list can count besides numbers. HTML knows the first four by `type`, which no style
// sheet tells "a" from "A" by. A bracket stands where there is a point otherwise.
const LIST_LETTERS = ['a', 'A', 'i', 'I', 'а', 'А', '1)', 'a)', 'A)', 'i)', 'I)']

function lettersOf(list: HTMLElement): string | null {
  const letters = list.dataset.letters ?? list.getAttribute('type')
  return LIST_LETTERS.find(each => each === letters) ?? null
}

const bulletList: NodeSpec = {
  group: 'block',
  content: 'list_item+',
  parseDOM: [{ tag: `ul:not(.${CHECKLIST_CLASS})` }],
  toDOM: () => ['ul', 0],
}

const orderedList: NodeSpec = {
  group: 'block',
  content: 'list_item+',
  attrs: {
    order: { default: 1 },
    // Null: by numbers.
    letters: { default: null },
  },
  parseDOM: [
    {
      tag: 'ol',
      getAttrs: element => ({
        order: normalizeOrderedListStart(element.getAttribute('start')),
        letters: lettersOf(element),
      }),
    },
  ],
  toDOM: ({ attrs: { order, letters } }) =>
    order === 1 && letters === null
      ? ['ol', 0]
      : ['ol', { start: order === 1 ? null : String(order), 'data-letters': letters }, 0],
}

const listItem: NodeSpec = {
  content: 'paragraph block*',
  defining: true,
  parseDOM: [{ tag: 'li' }],
  toDOM: () => ['li', 0],
}

const checklist: NodeSpec = {
  group: 'block',
  content: 'checklist_item+',
  parseDOM: [{ tag: `ul.${CHECKLIST_CLASS}` }],
  toDOM: () => ['ul', { class: CHECKLIST_CLASS }, 0],
}

const checklistItem: NodeSpec = {
  content: 'inline*',
  defining: true,
  traits: { hasFixedPart: true },
  attrs: { done: { default: false } },
  parseDOM: keepingLastBlanks([
    {
      tag: 'li',
      // Before `list_item`, which takes every other li.
      priority: 60,
      // Words copied out of an item come with the item, but without its list.
      getAttrs: element =>
        element.closest(`.${CHECKLIST_CLASS}`) || element.matches('[data-pm-slice][data-done]')
          ? { done: isChecklistItemDone(element) }
          : false,
    },
  ]),
  toDOM: ({ attrs }) => {
    const box = { type: 'checkbox', contenteditable: 'false' }
    return [
      'li',
      { 'data-done': String(attrs.done) },
      ['input', attrs.done ? { ...box, checked: 'checked' } : box],
      ['span', 0],
    ]
  },
}

function isChecklistItemDone(item: Element): boolean {
  if (item.getAttribute('data-done') === 'true') return true
  return item.querySelector('input[type="checkbox"]')?.hasAttribute('checked') ?? false
}

export const listNodes = {
  bullet_list: bulletList,
  ordered_list: orderedList,
  list_item: listItem,
  checklist,
  checklist_item: checklistItem,
} satisfies Record<string, NodeSpec>
