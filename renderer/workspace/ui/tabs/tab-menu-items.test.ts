/*
 * Checks which tabs each closing entry of the tab menu would close. A row gives the entry, the bar
 * written as a string, the tab the menu was opened at and the ids expected.
 */
import { expect, it } from 'vitest'
import type { Translate } from '../../../../shared/translate'
import { buildTabContextMenuItems } from './tab-menu-items'

// "P" stands before pinned tabs.
function closedBy(entry: string, bar: string, menuTab: string) {
  // "a Pb" becomes the tabs a and b, with b pinned; the P is not part of the id.
  const tabs = bar.split(' ').map(name => ({
    itemId: name.replace('P', ''),
    title: name,
    viewMode: 'rich' as const,
    dirty: false,
    saving: false,
    saveFailed: false,
    pinned: name.startsWith('P'),
  }))
  // Both closing callbacks write here, so single and group closing are compared in the same way.
  let closed: string[] = []
  const items = buildTabContextMenuItems(
    {
      menu: {
        anchor: { x: 0, y: 0 },
        itemId: menuTab,
        index: tabs.findIndex(tab => tab.itemId === menuTab),
      },
      tabs,
      onRename() {},
      onCloseTab: id => (closed = [id]),
      onCloseTabs: ids => (closed = ids),
    },
    ((key: string) => key) as Translate,
  )
  const item = items.find(({ id }) => id === entry)
  // Told apart from an entry that closes nothing, which would give an empty string.
  if (item?.disabled) return 'disabled'
  item?.onSelect()
  return closed.join(' ')
}

it.each([
  ['close', 'a Pb', 'b', 'b'],
  ['others', 'a b c', 'b', 'a c'],
  ['others', 'Pa b', 'b', 'disabled'],
  ['left', 'Pa b c d', 'c', 'b'],
  ['right', 'a b Pc d', 'a', 'b d'],
  ['right', 'a b', 'b', 'disabled'],
  ['all', 'Pa b Pc', 'b', 'b'],
  ['all', 'Pa Pb', 'b', 'disabled'],
])('"%s" in the bar "%s", at the tab %s, closes: %s', (entry, bar, menuTab, expected) => {
  expect(closedBy(entry, bar, menuTab)).toBe(expected)
})
