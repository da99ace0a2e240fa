/*
 * Checks the decoder from both sides: texts that must yield a kind and an exact output, and near
 * misses that must yield null.
 */
import { expect, it } from 'vitest'
import { decodeSelection } from './decode-text'

const url64 = (text: string) => Buffer.from(text).toString('base64url')
const base64 = (text: string) => Buffer.from(text).toString('base64')

/**
 * The id is above 2^53, so reading it into a number would round it; the expected payload keeps all
 * its digits. The closing dot leaves the signature empty.
 */
const token = `${url64('{"alg":"HS256"}')}.${url64('{"id":12345678901234567890,"имя":"Ё?>"}')}.`
const payload = '{\n  "id": 12345678901234567890,\n  "имя": "Ё?>"\n}'

it.each([
  [
    'a token without a signature',
    token,
    'jwt',
    `header:\n{\n  "alg": "HS256"\n}\n\npayload:\n${payload}`,
  ],
  ['the last second', ' 4102444800\n', 'epoch', '2100-01-01T00:00:00.000Z'],
  ['a moment in milliseconds', '1704189600123', 'epoch', '2024-01-02T10:00:00.123Z'],
  ['a second with a zero before it', '0946684800', 'epoch', '2000-01-01T00:00:00.000Z'],
  ['Base64', base64('Привет,\tмир'), 'base64', 'Привет,\tмир'],
  ['a part of an address', 'a+b%20%D0%AF', 'url', 'a+b Я'],
])('reads %s', (_name, text, kind, output) => {
  expect(decodeSelection(text)).toMatchObject({ kind, output })
})

// Most rows miss one limit narrowly: "YWJj" is valid Base64 but shorter than eight characters, and
// 4102444801 is one second past the upper bound.
it.each([
  ['', 'nothing'],
  ['946684800', 'a moment of nine digits'],
  ['4102444801', 'a moment too late'],
  ['YWJj', 'four letters'],
  [base64('\u0000\u0001abcdefg'), 'bytes that are no text'],
  [`${url64('{')}.${url64('{}')}.`, 'a token without a header'],
  ['a+b', 'a plus alone'],
  ['100%ff', 'a broken address'],
])('%j is nothing to decode: %s', text => expect(decodeSelection(text)).toBeNull())
