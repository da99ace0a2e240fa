// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { localizeIpcError } from './localize-error'

beforeEach(() => localStorage.setItem('zelkora:locale', 'en'))
afterEach(() => localStorage.clear())

it.each([
  ['Неверный пароль', 'Wrong password'],
  ['Такой папки нет', 'Такой папки нет'],
  ['EACCES: permission denied', 'It failed'],
])('%s is told as: %s', (message, told) => {
  expect(localizeIpcError(new Error(message), 'It failed')).toBe(told)
})
