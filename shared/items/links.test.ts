/*
 * Checks what the link scan gathers from stored bodies: item ids and canonical item addresses, out
 * of html pages, text pages and diagrams. The table flattens each result with `itemLinkKeys`, so
 * ids stand before addresses. Diagram bodies come from the app's own serializer, and the scan has
 * to parse them back. The closing tests hold down the cost of hostile or very large bodies.
 */
import { describe, expect, it } from 'vitest'
import { cpuTimeOf } from '../../tests/cpu-time'
import { emptyScene, serializeExcalidrawDiagramBody } from '../pages/diagram-body'
import { collectItemLinkRefs, decodeHtmlEntities, itemLinkKeys } from './links'

const link = 'zelkora://home/note/list'

describe('what a page refers to', () => {
  it.each([
    ['nothing', '', []],
    ['nothing in comments', `<!-- #t_1\n --><!--<a href="${link}">-->`, []],
    ['a link once, by its id', `<a data-zelkora-item-id="n_1" href="${link}">x</a>`, ['n_1']],
    ['an address', `<p><A class=x HREF = '${link}#abcd'>x</A>`, [link]],
    [
      'one address in two spellings',
      `<a href=${link}>a</a><a href="${link.replace('home', 'Home')}">`,
      [link],
    ],
    [
      'an address with encoded signs',
      `<a href="zelkora://home/note/a&amp;b&#x21;">`,
      ['zelkora://home/note/a&b!'],
    ],
    ['no web address', '<a href="https://a.example/note/b">', []],
    ['no element that only begins like an anchor', `<abbr href="${link}">`, []],
    ['one item named in many ways', "[[t_1]] #T_1 <b data-zelkora-item-id='t_1'>", ['t_1']],
    ['a diagram that is shown', '<div class="note-diagram-embed" data-diagram-id="d_1">', ['d_1']],
    ['a diagram of a size', '[[diagram:D_1:640:480]]', ['d_1']],
    // Not read as an id, yet the link counts as one that has its id.
    ['no id written apart', `<a data-zelkora-item-id = "n_1" href="${link}">`, []],
  ])('%s', (_name, body, keys) => {
    // An undefined format counts as html, so anchors are read in all these cases.
    expect(itemLinkKeys(collectItemLinkRefs('note', undefined, body))).toEqual(keys)
  })

  it('counts no anchors in a text page', () => {
    const refs = collectItemLinkRefs('note', 'text', `<a href="${link}"> #t_1`)
    expect(refs).toEqual({ ids: ['t_1'], uris: [] })
  })

  it('counts the links of the elements that a diagram still shows', () => {
    // Only the first gives an address: the second is deleted, and a web address has no canonical
    // form. `#t_1` is found in the serialized text, not through the elements.
    const elements = [
      { link },
      { link: 'zelkora://home/note/gone', isDeleted: true },
      { link: 'https://a.example' },
      { text: 'see #t_1' },
      null,
    ]
    const body = serializeExcalidrawDiagramBody({ ...emptyScene(), elements })
    expect(collectItemLinkRefs('diagram', undefined, body)).toEqual({ ids: ['t_1'], uris: [link] })
    expect(collectItemLinkRefs('diagram', undefined, `graph TD\n${link}`).uris).toEqual([])
  })
})

it('leaves what is no character as it is written', () => {
  // 1078 is 0x436, the letter ж. 0x110000 is one past the last code point, where
  // `String.fromCodePoint` would throw.
  expect(decodeHtmlEntities('&LT;&#1078;&nbsp;&copy;&#x110000;&#xZ;&')).toBe(
    '<ж\u00a0&copy;&#x110000;&#xZ;&',
  )
})

// A page is scanned at every edit: text made to be slow must not hold the editor.
it.each(['<a ', '<a href="', '[[', '[[diagram:a:1', '#t_', '#t_a', '<!--', '<!-->', '&#x'])(
  'reads megabytes of %s without waiting',
  piece => {
    // `repeat` drops the fraction: `<a ` is taken 2796202 times. With so many openings and no end,
    // searching on from each would take quadratic time.
    const body = piece.repeat((8 * 1024 * 1024) / piece.length)
    expect(cpuTimeOf(() => collectItemLinkRefs('note', 'html', body))).toBeLessThan(10_000)
  },
)

it('reads a diagram with more links than a call takes arguments', () => {
  const elements = Array.from({ length: 200_000 }, (_, at) => ({ link: `a/note/${at}` }))
  const body = serializeExcalidrawDiagramBody({ ...emptyScene(), elements })
  expect(collectItemLinkRefs('diagram', undefined, body).uris).toHaveLength(200_000)
})
