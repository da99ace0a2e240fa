// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { TooltipProvider } from '../../../ui'
import { caretAt, openPage } from '../../editor/testing'
import { tablesIn } from '../contents/table-place'
import { NoteTableMenuItems } from './cell-menu'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

// The menu is drawn once with the position of "two", then the document is replaced under it, and
// the deletion has to hit "two" in its new row.
it('a menu over a cell is about its row, also when another window sorts the table meanwhile', () => {
  const page = (...rows: string[]) =>
    `<table>${rows.map(row => `<tr><td><p>${row}</p></td></tr>`).join('')}</table><p>end</p>`
  const session = openPage(page('one', 'two', 'six', 'ten'))
  caretAt(session, 'two')
  const { $head } = session.view.state.selection
  const menu = document.body.appendChild(document.createElement('div'))
  const root = createRoot(menu)
  // The head is in the paragraph, so one level up is the cell, and `before` gives the position in
  // front of it.
  const state = { tablePos: 0, cellPos: $head.before(-1), canMerge: false }
  act(() =>
    root.render(
      <TooltipProvider>
        <NoteTableMenuItems
          {...state}
          session={session}
          canSplit={false}
          sortActive={false}
          onClose={() => {}}
        />
      </TooltipProvider>,
    ),
  )
  // All texts are three letters long, so the old position of "two" is now exactly that of "one": a
  // menu that kept it would delete the wrong row.
  act(() => session.showValue(page('ten', 'one', 'six', 'two')))
  const items = [...menu.querySelectorAll<HTMLElement>('[role="menuitem"]')]
  // If the label isn't found nothing is pressed, and the expectation below fails on the four rows
  // left.
  act(() => items.find(({ textContent }) => textContent === 'Удалить строку')?.click())
  const [place] = tablesIn(session.view.state.doc)
  expect(place?.table.children.map(row => row.textContent)).toEqual(['ten', 'one', 'six'])
  act(() => root.unmount())
  session.destroy()
})
