// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { useItemsStore } from '../items'
import { connectPage } from '../shell/testing'
import { BoardEmptyState } from './board-empty-state'
import { BoardProvider, type BoardViewModel } from './use-board-view-model'

// Tells React that updates are wrapped in act; without it, it warns.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it('the field for the first task stays while one types, whatever arrives', async () => {
  connectPage(() => undefined)
  useItemsStore.getState().setItems([])
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const show = (emptyState: BoardViewModel['emptyState']) =>
    act(async () => {
      // Just what is read here. Without a draftScope, it is undefined: this differs from the null
      // that typedScope starts with, so the field begins closed, and opening it stores undefined,
      // which then matches.
      const board = { boardScopeKey: 'all', emptyState, currentProjectId: null } as BoardViewModel
      root.render(
        <BoardProvider value={board}>
          <BoardEmptyState />
        </BoardProvider>,
      )
    })
  await show('space')
  await act(async () => document.querySelector('button')?.click())
  const field = document.querySelector('input')
  expect(document.activeElement).toBe(field)

  // The list is asked for anew, and has somebody else's task.
  await act(async () => useItemsStore.getState().setLoading(true))
  // No empty state and a load under way: each would take the notice away if the field weren't
  // open.
  await show(null)
  expect(document.activeElement).toBe(field)

  // Once closed, nothing holds the notice any more.
  await act(async () => field?.blur())
  expect(document.querySelector('input')).toBeNull()
})
