/*
 * Checks that work failing during a close still finds the break-off flagged afterwards.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { WorkTurns } from './work-turns'

it('what the end of the program breaks off knows why, however late it hears of it', async () => {
  const turns = new WorkTurns()
  const work = turns.alone(async () => {
    await nextTurn()
    throw new Error('The worker ended')
  })
  const reason = work.catch(async () => {
    // Within this turn breakOff can already have reset isBreaking; then isOver alone keeps the
    // answer true.
    await nextTurn()
    return turns.isBreakingOff
  })
  await turns.close()
  expect(await reason).toBe(true)
})
