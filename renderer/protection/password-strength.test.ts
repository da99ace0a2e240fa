/*
 * Checks the scores around the length limits and for Cyrillic letters, of which ї counts as
 * another character.
 */
import { expect, it } from 'vitest'
import { passwordStrength } from './password-strength'

it.each([
  ['Ab1!567', 0],
  ['abcdefgh', 1],
  ['ёжикидут', 1],
  ['Ёжикидут', 1],
  ['Ёжики идут', 2],
  ['Ёжики идут 5', 4],
  ['абвгдїжз', 1],
  ['abcdefghijklmnopqrst', 2],
  ['abcdefghijklmnopqrst1', 3],
])('%s has the strength %i', (password, score) => {
  expect(passwordStrength(password).score).toBe(score)
})
