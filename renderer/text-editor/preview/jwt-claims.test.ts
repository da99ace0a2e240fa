/*
 * Checks which time claims are read from a token's payload, how they are worded, and when a token
 * counts as expired.
 */
import { expect, it } from 'vitest'
import { jwtTimeClaims } from './jwt-claims'

/**
 * A date with a time but no zone is read as local time, and the claims are written in local time
 * too, so the expected texts hold in any zone.
 */
const at = (text: string) => new Date(text).getTime() / 1000

it('tells the times of a token, and whether it is over', () => {
  const exp = at('2026-03-05T07:08:09')
  // The issue time is a string here, not a number, so it must be missing from the result.
  const payload = JSON.stringify({ exp, iat: '1516239022', nbf: at('2026-01-02T00:00:00') })
  const before = jwtTimeClaims(payload, new Date('2026-03-01'))
  expect(before).toEqual([
    { name: 'nbf', label: 'не раньше', human: '2 января 2026, 00:00:00' },
    { name: 'exp', label: 'истекает', human: '5 марта 2026, 07:08:09', expired: false },
  ])
  expect(jwtTimeClaims(payload, new Date('2026-04-01'))[1]?.expired).toBe(true)
})

// 1e300 is a valid number but gives no valid date.
it.each(['[1]', 'null', '{"exp": 1e300}', 'no JSON'])('finds no times in %s', payload =>
  expect(jwtTimeClaims(payload)).toEqual([]),
)
