/*
 * Holds the item address parser and builder to each other, and both to the limits of what counts
 * as an address. Addresses are read leniently in scheme, spaces and slashes, but strictly in type
 * and number of parts.
 */
import { describe, expect, it } from 'vitest'
import {
  ANCHOR_ID_RE,
  buildZelkoraItemUri,
  newAnchorId,
  parseProjectUri,
  parseZelkoraItemUri,
} from './uri'

describe('item addresses', () => {
  it('reads back what it wrote, whatever letters the names hold', () => {
    const parts = {
      projectSlug: 'дом-1',
      typeSegment: 'note',
      itemSlug: 'a/b #1 ✓',
      anchor: newAnchorId(),
    }
    // The slug is written as `a%2Fb%20%231%20%E2%9C%93`; a bare slash or `#` would split it.
    expect(parseZelkoraItemUri(buildZelkoraItemUri(parts))).toEqual(parts)
  })

  it.each([
    ['home/note/list', 'note'],
    ['  ZELKORA://home//task/list/ ', 'task'],
    ['zelkora://home/code/list', 'code'],
    ['zelkora://home/note/list#not an anchor', 'note'],
  ])('reads %s', (raw, typeSegment) => {
    expect(parseZelkoraItemUri(raw)).toEqual({
      projectSlug: 'home',
      typeSegment,
      itemSlug: 'list',
    })
  })

  it.each([
    '',
    'zelkora://home/list',
    'zelkora://home/Note/list',
    'zelkora://home/note/list/more',
    'zelkora://home/note/%E2%9C',
    'https://home/note/list',
  ])('refuses %j', raw => {
    // `%E2%9C` is a character cut short, on which decoding throws. The https address falls apart
    // into four pieces, `https:` being the first.
    expect(parseZelkoraItemUri(raw)).toBeNull()
  })

  it('leaves out an anchor that is none', () => {
    const parts = { projectSlug: 'home', typeSegment: 'note', itemSlug: 'list', anchor: 'a b' }
    expect(buildZelkoraItemUri(parts)).toBe('zelkora://home/note/list')
  })
})

it('makes anchors that keep to their own form', () => {
  const ids = Array.from({ length: 500 }, newAnchorId)
  expect(ids.filter(id => !ANCHOR_ID_RE.test(id))).toEqual([])
  // There are 16 × 32^9 = 2^49 possible ids, so 500 practically never collide.
  expect(new Set(ids).size).toBe(500)
})

// Unlike an item's address, a project's needs its scheme.
it.each([
  ['zelkora://project/%D0%B4%D0%BE%D0%BC', 'дом'],
  ['Zelkora://Project/home/', 'home'],
  ['project/home', null],
  ['zelkora://project/home/list', null],
  ['zelkora://project/%D0', null],
])('reads the project address %s', (raw, id) => {
  expect(parseProjectUri(raw)).toBe(id)
})
