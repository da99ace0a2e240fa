// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { TooltipProvider } from '../../ui'
import { BoardProvider, type BoardViewModel } from '../use-board-view-model'
import { ColumnAddCard } from './column-add-card'

// React's act expects this flag and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no layout.
Element.prototype.scrollIntoView = () => {}

it('the field for a new task waits while one looks something up in another program', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <TooltipProvider>
        <BoardProvider value={{ boardScopeKey: 'all' } as BoardViewModel}>
          <ColumnAddCard columnId="todo" />
        </BoardProvider>
      </TooltipProvider>,
    ),
  )
  // Looked up anew at each call, as the textarea comes and goes with the state.
  const field = () => document.querySelector('textarea')
  await act(async () => document.querySelector('button')?.click())
  // So the browser tells of another window in front: the field keeps the focus in its own.
  await act(async () => field()?.dispatchEvent(new FocusEvent('focusout', { bubbles: true })))
  // The event alone moves no focus, so the field is still the active element and must stay open.
  expect(document.activeElement).toBe(field())

  // A real blur makes the body active, which is what tells the two cases apart.
  await act(async () => field()?.blur())
  expect(field()).toBeNull()
})
