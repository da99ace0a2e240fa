/*
 * Checks whole strings, breaks included: in the third row the letters turn round while \n, \r\n
 * and the closing \r stay at their places.
 */
import { expect, it } from 'vitest'
import { applyLineOperation } from './line-operations'

it.each([
  ['sort', 'b\na\n', 'a\nb\n'],
  ['sort', 'b\r\na', 'a\r\nb'],
  ['sort', 'c\nb\r\na\r', 'a\nb\r\nc\r'],
  ['sort', 'a\nB\nb\né\n\nab', '\nB\na\nab\nb\né'],
  ['sort', '😀\n\uffee\n😁\n😀', '\uffee\n😀\n😀\n😁'],
  ['dedupe', 'x\ny\r\nx\ny', 'x\ny'],
  ['dedupe', 'a\na \n\n\na\n', 'a\na \n\n'],
  ['trimTrailing', 'a \nb\t\t\r\nc\u00a0', 'a\nb\r\nc\u00a0'],
  ['trimTrailing', '', ''],
] as const)('%s: %j', (operation, text, expected) => {
  expect(applyLineOperation(text, operation)).toBe(expected)
})
