// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import type { Item } from '../../../shared/records'
import { useEditorStore } from '../editor-store'
import { registerPaneApi } from '../save/pane-registry'
import { awaitPage, notePlace } from './awaited-page'

const editor = useEditorStore.getState
const open = (id: string) =>
  editor().openTabFromItem({ id, type: 'note', title: id, body: '', project_id: 'p' } as Item)

// As a press on a row of the tree does.
function choose(id: string): void {
  // The order matters: `notePlace` marks the pages awaited so far as overtaken, and `awaitPage`
  // takes the place it noted. `end` then removes this page's own wish, but the mark on the others
  // stays.
  notePlace()
  open(id)
  awaitPage(id).end()
}

beforeEach(() => {
  editor().closeAllTabs()
  document.body.replaceChildren()
})

// Columns: the name, the tabs open before, what happens while n_new is awaited, and whether it is
// then left behind.
it.each<[string, string[], () => void, boolean]>([
  ['comes to the front', ['n_a'], () => {}, false],
  ['stays behind the page that was opened meanwhile', ['n_a'], () => choose('n_b'), true],
  ['and behind the first one that was', [], () => choose('n_b'), true],
  [
    'and behind the one that the user came back to',
    ['n_a'],
    () => {
      choose('n_b')
      // n_a is in front again, as when the wait began, so comparing the tabs would show no move.
      // Only the mark from `notePlace` tells.
      choose('n_a')
    },
    true,
  ],
  [
    'comes to the front when the page before it closes',
    ['n_b', 'n_a'],
    () => editor().closeTab('n_a'),
    false,
  ],
])('a new page %s', (_name, tabs, meanwhile, isLeft) => {
  tabs.forEach(open)
  const page = awaitPage('n_new')
  meanwhile()
  // Asked before `end`: a wish that has ended is no longer the last one and would count as left.
  expect(page.isLeft()).toBe(isLeft)
  page.end()
})

it('what is typed on the board for a page that is gone goes into no other', async () => {
  const focus = vi.fn()
  registerPaneApi('primary', { flushToStore() {}, focus })
  document.execCommand = () => true
  open('n_a')
  // The board is in sight before the wait begins, so it is the place the keys go back to.
  editor().minimizeEditor()
  const page = awaitPage('n_gone')
  const key = new InputEvent('beforeinput', { data: 'я', cancelable: true, bubbles: true })
  // The focus is in the field that holds the keys, so the letter is kept for n_gone.
  document.activeElement?.dispatchEvent(key)
  page.end()
  // `end` doesn't hand out its promise. A timer runs only after the chain of microtasks that
  // writes the keys.
  await new Promise(resolve => setTimeout(resolve))
  expect(focus).not.toHaveBeenCalled()
  // Where the board's own keys are.
  expect(document.activeElement).toBe(document.body)
  registerPaneApi('primary', null)
})

it('a page that does not come leaves the keyboard to the window where no other takes it', async () => {
  // Its lock hides its text.
  open('n_locked')
  // No editor is registered for n_locked, so nothing can take the focus from the holding field
  // when the wait ends; it has to be given up.
  const page = awaitPage('n_gone')
  expect(document.activeElement).not.toBe(document.body)
  page.end()
  await new Promise(resolve => setTimeout(resolve))
  expect(document.activeElement).toBe(document.body)
})
