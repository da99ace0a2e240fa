/*
 * Checks which prefixes unwrapIpcError cuts from a message.
 */
import { expect, it } from 'vitest'
import { unwrapIpcError } from './unwrap-error'

it.each([
  ["Error invoking remote method 'items:get': Error: Нет\nтакой", 'Нет\nтакой'],
  ['TypeError: Сбой', 'Сбой'],
  ['Error2: Сбой', 'Error2: Сбой'],
  ['Error: Error: дважды', 'Error: дважды'],
])('%j reads %j', (message, shown) => {
  const error = new Error(message)
  // The very same object comes back, changed in place, so its class and stack stay.
  expect(unwrapIpcError(error)).toBe(error)
  expect(error.message).toBe(shown)
})
