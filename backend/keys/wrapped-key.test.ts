/*
 * Checks that a secret opens its wrap in either Unicode form, composed or decomposed.
 */
import { randomBytes } from 'node:crypto'
import { expect, it } from 'vitest'
import { unwrapBySecret, wrapBySecret } from './wrapped-key'

const one = 'мой ёж'.normalize('NFC')
const two = 'мой ёж'.normalize('NFD')

it('is opened by the same word, however a system writes "й" and "ё"', async () => {
  const key = randomBytes(32)
  for (const secret of [one, two]) {
    const wrap = await wrapBySecret(key, secret, 2)
    for (const typed of [one, two]) expect(await unwrapBySecret(wrap, typed)).toEqual(key)
    // Normalizing joins or splits the marks but never drops them, so letters without them are
    // another secret.
    expect(await unwrapBySecret(wrap, 'мои еж')).toBeNull()
  }
})
