/*
 * Checks that orderNumbers renumbers only the ids that must move, and that numbers fed back round
 * after round still sort into the wanted order.
 */
import { expect, it } from 'vitest'
import { orderNumbers } from './order-numbers'

/**
 * Each letter gets its place: 'abcd' gives a 0 and d 3.
 */
const numbered = (ids: string) => new Map([...ids].map((id, number) => [id, number]))

it.each([
  ['what was dragged down', 'bcad', 'a', { a: 2.5 }],
  ['what was dragged up', 'acbd', 'c', { c: 0.5 }],
  ['what was dragged past one neighbour', 'bacd', 'a', { a: 1.5 }],
  ['what stands first', 'dabc', 'd', { d: -1 }],
  ['what stands last', 'bcda', 'a', { a: 4 }],
  ['what is new', 'axybcd', 'x', { x: 1 / 3, y: 2 / 3 }],
  ['nothing that stands right', 'abcd', 'b', {}],
])('a new number has only %s', (_name, order, dragged, changed) => {
  const numbers = orderNumbers([...order], numbered('abcd'), dragged)
  // Compares ids in sequence too: the result follows the order given, so x must come before y.
  expect([...numbers.keys()]).toEqual(Object.keys(changed))
  for (const [id, number] of Object.entries(changed)) expect(numbers.get(id)).toBeCloseTo(number)
})

it('there is always room for one more', () => {
  const numbers = numbered('ab')
  let order = ['a', 'b']
  for (let time = 0; time < 200; time++) {
    const [first = '', ...others] = order
    order = [first, `x${time}`, ...others]
    // Only changed numbers come back, so they are written over the old ones for the next round.
    for (const [id, number] of orderNumbers(order, numbers)) numbers.set(id, number)
  }
  const inOrder = [...numbers].sort(([, one], [, other]) => one - other).map(([id]) => id)
  expect(inOrder).toEqual(order)
})
