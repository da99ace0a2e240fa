// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { boardCommands } from './board-store'
import { card } from './testing'
import { BoardProvider, type BoardViewModel } from './use-board-view-model'
import { useCappedCards } from './use-capped-cards'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * More than two hundred, so that cards are still left undrawn after the list has grown once.
 */
const cards = Array.from({ length: 237 }, () => card())
/**
 * Written at each render of Column and read once `act` has settled.
 */
let drawn = 0

function Column() {
  drawn = useCappedCards(cards, 'todo').visible.length
  return null
}

it('of a long column the first cards are drawn, and the one that was just typed', async () => {
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <BoardProvider value={{ boardScopeKey: 'all' } as BoardViewModel}>
        <Column />
      </BoardProvider>,
    ),
  )
  const drawnAfter = async (place: number) => {
    await act(async () => boardCommands.showMade(cards[place]?.id ?? ''))
    return drawn
  }
  expect(drawn).toBe(100)
  // Place 99 is the 100th card and already drawn. Place 136 needs 137 cards, which brings 200.
  // Going back to place 0 does not shrink the list, so the order of these calls matters.
  expect([await drawnAfter(99), await drawnAfter(136), await drawnAfter(0)]).toEqual([
    100, 200, 200,
  ])
  await act(async () => root.unmount())
})
