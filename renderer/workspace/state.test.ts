/*
 * Checks the rules that turn one editor state into the next, without a store or a page. For tabs
 * and panes, a short text is turned into a state, one change is applied, and the result is drawn
 * as text again, so a whole layout is compared at once. The tests of texts look at single fields
 * of a tab instead, above all at how typed text and stored copies meet. Those of spaces and of
 * restored layouts go back to the drawn form where the layout matters.
 */
import { describe, expect, it } from 'vitest'
import type { Item } from '../../shared/records'
import { focusPane, moveTabToPane, unsplit } from './panes'
import { pickSpaceActiveTab, resolveSpaceTabAction, visibleSpaceTabs } from './space-tabs'
import type { EditorState } from './state'
import * as rules from './state'
import { tabFromItem } from './tab-record'

/**
 * The given fields are spread last, so an explicit `body: undefined` or `body: null` replaces the
 * default. The tests of texts that weren't sent rely on this.
 */
const item = (fields: Partial<Item> & { id: string }) =>
  ({ type: 'note', title: fields.id, body: '', project_id: 'p', ...fields }) as Item

// "a b* | c d*": tabs of two panes with their active ones, ">" before the pane that has the
// focus. "a@q" lies in project q, not in p.
function layout(text: string): EditorState {
  const panes = text.split('|').map(pane => pane.trim())
  // Without a ">" `findIndex` gives -1, which is raised to 0: the primary pane has the focus.
  const focused = Math.max(
    0,
    panes.findIndex(pane => pane.startsWith('>')),
  )
  // Splitting an empty pane yields one empty string. The filter drops it, so an empty text makes a
  // state without tabs.
  const entries = panes.map(pane => pane.replace('>', '').trim().split(/\s+/).filter(Boolean))
  // Cuts at the first "@" or "*", so "b@q*" gives "b".
  const idOf = (entry: string) => entry.replace(/[@*].*/, '')
  const activeOf = (pane: number) => {
    const entry = entries[pane]?.find(each => each.endsWith('*'))
    return entry ? idOf(entry) : null
  }
  // The tabs of both panes lie in one list, the primary ones first. Which pane a tab belongs to is
  // told by `splitTabIds` alone.
  const tabs = entries
    .flat()
    .map(entry =>
      tabFromItem(item({ id: idOf(entry), project_id: /@(\w+)/.exec(entry)?.[1] ?? 'p' })),
    )
  // `activeTabId` belongs to the pane with the focus, whichever that is. "a* | >b*" gives b as
  // active and a as the other pane's, while ">a* | b*" gives them the other way round.
  return {
    ...rules.initialEditorState,
    workspaceOpen: true,
    tabs,
    splitTabIds: (entries[1] ?? []).map(idOf),
    focusedPane: focused === 1 ? 'secondary' : 'primary',
    activeTabId: activeOf(focused),
    otherPaneActiveTabId: panes.length > 1 ? activeOf(1 - focused) : null,
  }
}

/**
 * Goes back from a state to the notation of `layout`. The tabs are sorted into panes by
 * `splitTabIds`, whatever their place in the list.
 */
function draw(state: EditorState): string {
  const { tabs, splitTabIds, activeTabId, otherPaneActiveTabId, focusedPane } = state
  const pane = (name: string, isSecondary: boolean) => {
    const own = tabs.filter(tab => splitTabIds.includes(tab.itemId) === isSecondary)
    const ids = own.map(({ itemId, projectId }) => {
      const isActive = itemId === activeTabId || itemId === otherPaneActiveTabId
      return `${itemId}${projectId === 'p' ? '' : `@${projectId}`}${isActive ? '*' : ''}`
    })
    // A single pane gets no ">", so the expected texts of unsplit layouts have none either.
    return `${splitTabIds.length > 0 && name === focusedPane ? '>' : ''}${ids.join(' ')}`
  }
  const primary = pane('primary', false)
  return splitTabIds.length > 0 ? `${primary} | ${pane('secondary', true)}` : primary
}

const inP = new Set(['p'])
type Change = (state: EditorState) => EditorState
/**
 * These helpers take the arguments first and the state later, so that a row of the table can name
 * a change before its layout exists.
 */
const close =
  (id: string): Change =>
  state =>
    rules.closeTab(state, id, inP)
const closeMany =
  (ids: string[], pivot?: string): Change =>
  state =>
    rules.closeTabs(state, ids, inP, pivot)
const move =
  (id: string, pane: 'primary' | 'secondary'): Change =>
  state =>
    moveTabToPane(state, id, pane, inP)
const reorder =
  (id: string, target: string, place: 'before' | 'after'): Change =>
  state =>
    rules.reorderTab(state, id, target, place)

describe('tabs and panes', () => {
  // Hidden tabs explain the less obvious rows. In "a b@q c*" the left neighbour of c is b, but b
  // lies in q, so a takes over. In ">a* | b@q c*" closing c leaves only b in the secondary pane,
  // where nothing would show, so the split ends and b joins the one pane.
  it.each<[string, string, Change, string]>([
    ['the left neighbour takes over', 'a b* c', close('b'), 'a* c'],
    ['the new first tab takes over', 'a* b c', close('a'), 'b* c'],
    ['an active tab stays active', 'a b* c', close('a'), 'b* c'],
    ['a close never leads into another space', 'a b@q c*', close('c'), 'a* b@q'],
    ['with nothing left to show, no tab is active', 'a@q b*', close('b'), 'a@q'],
    ['the pivot takes over', 'a b* c d', closeMany(['a', 'b'], 'd'), 'c d*'],
    ['a hidden pivot does not', 'a b* c@q', closeMany(['b'], 'c'), 'a* c@q'],
    ['each pane finds its own next tab', '>a b* | c d*', closeMany(['b', 'd']), '>a* | c*'],
    ['closing the last tab of a pane ends the split', 'a b* | >c*', close('c'), 'a b*'],
    ['a pane that shows nothing ends the split', '>a* | b@q c*', close('c'), 'a* b@q'],

    ['moving a tab splits', 'a b*', move('b', 'secondary'), 'a* | >b*'],
    ['moving the last tab back ends the split', 'a* | >b*', move('b', 'primary'), 'a b*'],
    ['a lone tab is never split', 'a*', move('a', 'secondary'), 'a*'],
    ['the source pane keeps its tab', 'a* b', move('b', 'secondary'), 'a* | >b*'],
    ['no pane is left without a tab that shows', 'a* b@q', move('a', 'secondary'), 'a* b@q'],
    [
      'focusing a pane swaps the active tabs',
      '>a* | b*',
      s => focusPane(s, 'secondary'),
      'a* | >b*',
    ],
    ['one pane keeps the focused tab', 'a* | >b c*', unsplit, 'a b c*'],

    [
      'a new tab opens in the focused pane',
      'a* | >b*',
      s => rules.addTab(s, item({ id: 'c' })),
      'a* | >b c*',
    ],
    [
      'activating a tab of the other pane focuses it',
      '>a* b | c* d',
      s => rules.setActiveTab(s, 'd'),
      'a* b | >c d*',
    ],
    [
      'a tab in the background stays there',
      'a*',
      s => rules.addTabInBackground(s, item({ id: 'b' })),
      'a* b',
    ],
    ['unless no tab is active', '', s => rules.addTabInBackground(s, item({ id: 'b' })), 'b*'],
    ['a tab moves behind the last one', 'a b* c', reorder('a', 'c', 'after'), 'b* c a'],
    ['a tab moves before another', 'a b* c', reorder('c', 'a', 'before'), 'c a b*'],
  ])('%s', (_name, before, change, after) => {
    // Comparing the whole drawing also catches a tab, a mark or a focus that the change should
    // have left alone.
    expect(draw(change(layout(before)))).toBe(after)
  })

  it('leaves the expanded mode when the last visible tab closes', () => {
    expect(rules.closeTab(layout('a* b'), 'a', inP).workspaceOpen).toBe(true)
    // Tab a is still open, but it lies in q and doesn't show. What counts is whether a visible tab
    // is left, not whether the list is empty.
    expect(rules.closeTab(layout('a@q b*'), 'b', inP).workspaceOpen).toBe(false)
  })
})

describe('texts', () => {
  const open = (fields: Partial<Item> = {}) =>
    rules.openTabFromItem(
      rules.initialEditorState,
      item({ id: 'a', title: 'Заметки', body: 'один', ...fields }),
    )
  const tab = (state: EditorState) => state.tabs[0]!

  // What was sent is the common base of two changes: the user typed another word after it, and the
  // stored copy got a full stop.
  it('keeps what was typed while a save was on its way', () => {
    const sent = { body: 'один два', title: 'Заметки' }
    const typed = rules.updateTabBody(open(), 'a', 'один два три')
    // With what came from another device.
    const stored = { body: 'один два.', title: 'Заметки' }
    // The merged text holds both additions. It differs from the stored one, which is now
    // `savedBody`, so the tab stays dirty and still has something to save.
    expect(tab(rules.markTabSaved(typed, 'a', stored, sent))).toMatchObject({
      body: 'один два три.',
      savedBody: 'один два.',
      dirty: true,
    })
    // Here nothing was typed after the sending, so the stored text replaces the sent one and
    // nothing is left to save.
    const untouched = rules.updateTabBody(open(), 'a', 'один два')
    expect(tab(rules.markTabSaved(untouched, 'a', stored, sent))).toMatchObject({
      body: 'один два.',
      dirty: false,
    })
  })

  it('gives a tab that was renamed while it loaded its text and keeps the name', () => {
    const waiting = rules.openPlaceholderTab(rules.initialEditorState, {
      id: 'a',
      title: 'Заметки',
      type: 'note',
    })
    const renamed = rules.updateTabTitle(waiting, 'a', 'Новое имя')
    const loaded = rules.openTabFromItem(renamed, item({ id: 'a', title: 'Заметки', body: 'один' }))
    // The loaded title becomes `savedTitle`, while the typed one stays in `title`. The difference
    // between them makes the tab dirty, though its text is the stored one.
    expect(tab(loaded)).toMatchObject({
      title: 'Новое имя',
      savedTitle: 'Заметки',
      body: 'один',
      savedBody: 'один',
      dirty: true,
      loading: false,
    })
  })

  it.each<[string, Partial<Item>]>([
    ['was not sent', { body: undefined }],
    ['is hidden by the page lock', { body: null, locked: true }],
  ])('never takes a text that %s for an empty one', (_name, fields) => {
    // Opened without its text, the tab goes on waiting for it instead of passing for an empty
    // page.
    expect(tab(open(fields)).loading).toBe(true)
    // A tab that already has its text takes the new title from such a copy and keeps both `body`
    // and `savedBody`.
    const synced = rules.syncItemFromRemote(open(), item({ id: 'a', title: 'Имя', ...fields }))
    expect(tab(synced)).toMatchObject({ title: 'Имя', body: 'один', savedBody: 'один' })
  })

  it('never replaces unsaved text by a stored copy', () => {
    const edited = rules.updateTabBody(open(), 'a', 'моё')
    const remote = item({ id: 'a', title: 'Чужое имя', body: 'чужое', project_id: 'q' })
    // Title and text are judged apart: the untouched title follows the stored copy, the edited
    // text stays. The project follows too, though the tab is dirty.
    expect(tab(rules.syncItemFromRemote(edited, remote))).toMatchObject({
      title: 'Чужое имя',
      body: 'моё',
      projectId: 'q',
      dirty: true,
    })
    const renamed = rules.updateTabTitle(edited, 'a', 'Моё имя')
    // With the title edited as well, `savedTitle` also stays at the old value.
    expect(tab(rules.syncItemFromRemote(renamed, remote))).toMatchObject({
      title: 'Моё имя',
      savedTitle: 'Заметки',
      projectId: 'q',
    })
  })

  it('tells nobody of a copy that says the same', () => {
    const state = open({ body_format: 'text', title: 'a.json' })
    const same = item({ id: 'a', title: 'a.json', body: 'один', body_format: 'text' })
    // `toBe` asks for the very same object. An equal copy would look like a change to whoever
    // compares states by identity.
    expect(rules.syncItemFromRemote(state, same)).toBe(state)
  })

  it('gives a diagram a new canvas for another scene only', () => {
    const state = open({ type: 'diagram' })
    // Each call starts from the same opened state, not from the result of the one before, so the
    // expected numbers don't add up.
    const sync = (fields: Partial<Item>) =>
      tab(rules.syncItemFromRemote(state, item({ id: 'a', type: 'diagram', ...fields })))
    expect(sync({ title: 'Другая', body: 'один' }).diagramBodyEpoch).toBe(0)
    expect(sync({ body: 'два' }).diagramBodyEpoch).toBe(1)
  })

  it('shows a page in the editor of its new format and keeps it pinned', () => {
    const text = open({ body_format: 'text' })
    const pinned = rules.changeTab(text, 'a', each => ({ ...each, pinned: true }))
    // The incoming copy names no `body_format`, so the page leaves the text format for the rich
    // editor. The pin is known to the tab alone and must be carried over.
    expect(
      tab(rules.syncItemFromRemote(pinned, item({ id: 'a', body: '<p>x</p>' }))),
    ).toMatchObject({ viewMode: 'rich', body: '<p>x</p>', pinned: true })
  })

  it('tells the language of an empty text page by its first text only', () => {
    const empty = open({ body_format: 'text', body: '' })
    const first = rules.updateTabBody(empty, 'a', '```json\n{}')
    expect(tab(first).language).toBe('json')
    // The second text begins with another language mark, but the page is no longer empty, so the
    // language found first stays.
    expect(tab(rules.updateTabBody(first, 'a', '```sql\n')).language).toBe('json')
  })
})

describe('spaces', () => {
  it('shows the tabs of the space, those without a project, and the active one', () => {
    const { tabs } = layout('a b@q c@r')
    // A tab without a project can't be assigned to a space, so it shows in every one.
    const waiting = { ...tabs[0]!, itemId: 'w', projectId: undefined }
    const ids = (boundary: Set<string> | null) =>
      visibleSpaceTabs([...tabs, waiting], boundary, 'c').map(tab => tab.itemId)
    // Tab c lies in r and shows only because it is passed as an active one, while b in q stays
    // hidden. With null as the boundary nothing is hidden.
    expect(ids(inP)).toEqual(['a', 'c', 'w'])
    expect(ids(null)).toEqual(['a', 'b', 'c', 'w'])
  })

  // Tab x is open but lies in q, so it is passed over although it is the current one. In the last
  // row the remembered tab isn't open either, and c is picked as the last tab of p, not x, the
  // last of the list.
  it.each([
    ['a', 'b', 'a'],
    ['x', 'b', 'b'],
    ['x', 'closed', 'c'],
  ])('picks %s, else %s, else the last tab', (currentActiveTabId, remembered, picked) => {
    const { tabs } = layout('a b c x@q')
    expect(pickSpaceActiveTab({ tabs, currentActiveTabId, remembered, spaceProjectIds: inP })).toBe(
      picked,
    )
  })

  it('shows the empty home of a space without tabs', () => {
    // No open tab lies in q. Both tabs stay open for their own space, but the split ends and none
    // is active.
    const state = rules.switchTabSpace(layout('a* | >b*'), 'other', new Set(['q']))
    expect(draw(state)).toBe('a b')
    expect(state).toMatchObject({ activeTabId: null, workspaceOpen: false })
  })

  // A change of space is judged first, so the first row is a switch even though a foreign tab was
  // just activated. Without a previous space the second row can't be one, and the workspace
  // follows the tab. A tab that belongs to no space asks for nothing.
  it.each([
    ['s1', 's2', 's1', true, 'switch-space'],
    [null, 's2', 's1', true, 'auto-switch'],
    ['s2', 's2', 's1', false, 'deactivate-foreign'],
    ['s2', 's2', null, true, 'none'],
  ])('from %s to %s with a tab of %s (new: %s): %s', (prev, next, ofTab, isNew, kind) => {
    expect(
      resolveSpaceTabAction({
        prevSpaceId: prev,
        nextSpaceId: next,
        activeTabSpaceId: ofTab,
        activeTabJustActivated: isNew,
      }).kind,
    ).toBe(kind)
  })
})

describe('a restored layout', () => {
  // The focus is on the secondary pane throughout, so `activeTabId` is meant for that pane and
  // `otherPaneActiveTabId` for the primary one.
  const restore = (splitTabIds: string[], activeTabId: string, otherPaneActiveTabId: string) =>
    draw(
      rules.applyRestoredLayout(layout('a b c'), {
        splitTabIds,
        activeTabId,
        otherPaneActiveTabId,
        focusedPane: 'secondary',
        pinnedIds: [],
      }),
    )

  // In the second row both wanted tabs are gone, so c and a, the first ones left in their panes,
  // become active. In the third the split would take all three tabs and leave the primary pane
  // empty, so one pane remains, with b active.
  it.each([
    ['comes back', ['c'], 'c', 'b', 'a b* | >c*'],
    ['does without tabs that are gone', ['c', 'gone'], 'gone', 'gone', 'a* b | >c*'],
    ['is one pane when the other would be empty', ['a', 'b', 'c'], 'b', 'a', 'a b* c'],
  ])('%s', (_name, split, active, other, expected) => {
    expect(restore(split, active, other)).toBe(expected)
  })
})
