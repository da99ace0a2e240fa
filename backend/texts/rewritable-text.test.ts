/*
 * Checks that a page comes back from its rewritten Markdown with the change made and the rest as
 * it was stored. Fixed pages come first: single words, then changes that must keep colours,
 * pictures, frames or merged cells, then changes that must be refused. After them random pages are
 * changed, once by a single word with an exact comparison, once by rough edits where words, parts
 * and a valid page are asked for. Both random tests share the counter that gives each line a word
 * of its own.
 */
import { Fragment, type Node } from 'prosemirror-model'
import { expect, it } from 'vitest'
import { canonicalizeNoteDocForPersist, zelkoraSchema } from '../../shared/editor'
import { randomDoc, randomOf } from '../../shared/editor/testing'
import { storedHtmlToDoc } from './outside-html'
import { pageToRewritable, rewrittenPage } from './rewritable-text'

/**
 * Random pages for each of the two tests at the end; SEEDS in the environment sets another number.
 */
const RUNS = Number(process.env.SEEDS ?? 25)

const picture =
  '<figure class="note-img-figure note-img-left"><img src="zelkora-attachment://n_1/ab.png" data-attachment-id="ab" alt="кот" width="90"></figure>'
const section = (title: string, body: string) =>
  `<div class="note-section" data-collapsed="true"><div class="note-section-header"><span class="note-section-title">${title}</span></div><div class="note-section-body">${body}</div></div>`
const columns = (...texts: string[]) =>
  `<div class="note-layout" data-layout="two-equal"><div class="note-layout-row">${texts.map(text => `<div class="note-layout-col">${text}</div>`).join('')}</div></div>`
const row = (cells: string) => `<tr>${cells}</tr>`
const table = (...rows: string[]) =>
  `<table class="note-table"><tbody>${rows.join('')}</tbody></table>`
const merged = table(
  row('<td colspan="2" style="background-color: #fee"><p>шапка</p></td>'),
  row('<td><p>один</p></td><td><p>два</p></td>'),
)
/**
 * Without a text it is an empty cell, whose paragraph is stored with a line break in it.
 */
const td = (text = '<br>', attrs = '') => `<td${attrs}><p>${text}</p></td>`
const th = '<th class="note-table-header-cell note-table-header-cell--emphasis"><p><br></p></th>'
const withHead = (rows: string) =>
  table(rows).replace('"note-table"', '"note-table" data-header-row="true"')
/**
 * The first cell reaches down into the second row, which therefore has one cell of its own, and
 * the last row is one cell across both columns.
 */
const sums = table(
  row(`${td('Год', ' rowspan="2"')}${td('2025', ' style="background-color: #fee"')}`),
  row(td('9')),
  row(td('итого', ' colspan="2"')),
)
const red = (text: string) => `<span style="color: #ff0000">${text}</span>`

const whole = [
  `<p style="text-align: center" data-anchor-id="abcd12">Первая ${red('красная')} строка</p>`,
  '<p><br></p>',
  '<p><u>черта</u>, <mark style="background-color: #aaffaa">фон</mark><br>вторая</p>',
  '<div class="note-callout" data-kind="warning"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body"><p>Осторожно</p></div></div>',
  section('Планы', `<p>Дело ${red('срочное')}</p>`),
  columns('<p>слева</p>', `${picture}<p>справа</p>`),
  `<ul><li><p>первое</p>${picture}</li><li><p>${red('два')}</p></li></ul>`,
  merged,
  '<p>конец</p>',
].join('')

const rewrite = (html: string, change: (text: string) => string) => {
  const text = pageToRewritable(html)
  const changed = change(text)
  // A replacement that finds nothing would hand the text back as it was, and the test would pass
  // without having tried anything.
  expect(changed).not.toBe(text)
  return rewrittenPage(changed, html)
}

it.each([
  'красная',
  'строка',
  'черта',
  'вторая',
  'Осторожно',
  'Дело',
  'справа',
  'первое',
  'Планы',
  'два',
  'один',
  'шапка',
])('changes the word "%s" of a page and nothing else', word => {
  // Only the first occurrence is replaced, here and in the text, so a word added to the list must
  // come first at the same place in both.
  const body = whole.replace(word, 'другое')
  expect(rewrite(whole, text => text.replace(word, 'другое'))).toEqual({ body })
})

// Each case has a name, the page, the change to its text and the page expected back. Where the
// change ignores the old text, its answer has no lines for pictures or frames, and these must come
// from the former page.
it.each<[string, string, (text: string) => string, string]>([
  [
    'a picture whose line was left out',
    `<p>а</p>${picture}<p>б</p>`,
    () => 'а\n\nв',
    `<p>а</p>${picture}<p>в</p>`,
  ],
  [
    'a section whose lines were left out',
    section('Планы', '<p>дело</p><p>ещё</p>'),
    () => 'дело\n\nи ещё',
    section('Планы', '<p>дело</p><p>и ещё</p>'),
  ],
  [
    'the lines beside one that becomes the heading it looked like',
    '<p># План</p><p>- дело</p><p>а</p>',
    text => text.replace('\\# План', '# План'),
    '<h1>План</h1><p>- дело</p><p>а</p>',
  ],
  [
    'what the user himself wrote in braces',
    `<p>{{1: имя}}</p>${picture}<p>а</p>`,
    text => text.replace(/а\n$/, 'б'),
    `<p>{{1: имя}}</p>${picture}<p>б</p>`,
  ],
  [
    'a block that was moved, as it is stored',
    `<p>${red('а')}</p><p>б</p><p>в</p>`,
    () => 'б\n\nв\n\nа',
    `<p>б</p><p>в</p><p>${red('а')}</p>`,
  ],
  [
    'a table with a new row',
    merged,
    text => `${text.trimEnd()}\n| три | |`,
    merged.replace('</tbody>', `${row('<td><p>три</p></td><td><p><br></p></td>')}</tbody>`),
  ],
  [
    'cells that are merged, beside new rows and columns',
    sums,
    () => '| | | |\n|-|-|-|\n| Год | 2025 | |\n| | 9 | да |\n| ещё | 1 | |\n| итого | | |',
    table(
      row(`${td('Год', ' rowspan="2"')}${td('2025', ' style="background-color: #fee"')}${td()}`),
      row(`${td('9')}${td('да')}`),
      row(`${td('ещё')}${td('1')}${td()}`),
      row(`${td('итого', ' colspan="2"')}${td()}`),
    ),
  ],
  [
    'each value below its heading where a merged cell was written into',
    sums,
    text => text.replace('| итого |  |', '| итого | 9 |'),
    sums.replace(td('итого', ' colspan="2"'), td('итого') + td('9')),
  ],
  [
    'the empty head of a table',
    withHead(row(th) + row(td('а'))),
    text => text.replace('а', 'б'),
    withHead(row(th) + row(td('б'))),
  ],
  [
    'the colour of a paragraph that was written anew',
    `<p>${red('Привет всем')}</p>`,
    () => 'Доброе утро',
    `<p>${red('Доброе утро')}</p>`,
  ],
  [
    'where a link within the page leads, also in a new line',
    '<p><a href="#b2">а</a></p><p data-anchor-id="b2">б</p>',
    text => `${text}\nи ${text.split('\n')[0]}`,
    '<p><a href="#b2">а</a></p><p data-anchor-id="b2">б</p><p>и <a href="#b2">а</a></p>',
  ],
  [
    'no section that was deleted with its text',
    `<p>а</p>${section('Планы', '<p>дело</p>')}<p>б</p>`,
    () => 'а\n\nб',
    '<p>а</p><p>б</p>',
  ],
])('keeps %s', (_name, html, change, body) => expect(rewrite(html, change)).toEqual({ body }))

it.each<[string, string, (text: string) => string, string]>([
  [
    'columns that were mixed up',
    columns('<p>а</p>', '<p>б</p>'),
    text => text.replace('{{/1}}', '').replace('б', 'б\n\n{{/1}}'),
    'llmTrouble.mixedFrames',
  ],
  [
    'the list in a cell',
    table(row('<td><ul><li><p>а</p></li><li><p>б</p></li></ul></td>')),
    text => text.replace('б', 'в'),
    'llmTrouble.mergedCells',
  ],
])('refuses %s', (_name, html, change, refusal) =>
  expect(rewrite(html, change)).toEqual({ refusal }),
)

/**
 * Never set back, so no word is given out twice over all seeds and both tests, nor to the lines
 * that the rough edits add.
 */
let count = 0

// With a word of its own in each line.
function numbered(node: Node): Node {
  if (node.isTextblock) {
    count += 1
    // The closing x keeps one word from being found within another: w1 is a part of w12, but w1x
    // is not a part of w12x.
    return node.copy(node.content.append(Fragment.from(zelkoraSchema.text(` w${count}x`))))
  }
  // Leaves have no line to put a word into and stay as they are; other nodes are copied around
  // their numbered children.
  return node.isLeaf ? node : node.copy(Fragment.from(node.children.map(numbered)))
}

const wordsIn = (text: string) => text.match(/w\d+x/g) ?? []

it('changes one word of pages of all kinds, and nothing else', () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    // In the canonical form from the start, since the answer comes back in it and is compared as a
    // string.
    const html = canonicalizeNoteDocForPersist(numbered(randomDoc(seed, 6)))
    const text = pageToRewritable(html)
    const words = wordsIn(text)
    // Drawn from the seed, so the seed named in a failure brings back the same page and the same
    // word.
    const word = words[Math.floor(randomOf(seed)() * words.length)] as string
    // The cast hides a refusal, but then the body is undefined and the comparison below fails.
    const { body } = rewrittenPage(text.replace(word, 'правка'), html) as { body: string }
    expect(body, `seed ${seed}`).toBe(html.replace(word, 'правка'))
  }
}, 600_000)

const PARTS = ['<img ', 'data-file-id', 'data-diagram-id', 'data-page-id', 'note-code-compare']

it('loses no word that came back, and no part that stands beside the words', () => {
  let refused = 0
  for (let seed = 1; seed <= RUNS; seed++) {
    const html = canonicalizeNoteDocForPersist(numbered(randomDoc(seed, 6)))
    const random = randomOf(seed)
    // A whole number from 0 up to limit - 1, fit as an index.
    const below = (limit: number) => Math.floor(random() * limit)
    let text = pageToRewritable(html)
    // One to three changes, each made to the text that the one before it left.
    for (let changes = 1 + below(3); changes > 0; changes--) {
      const blocks = text.split('\n\n')
      const at = below(blocks.length)
      // Leaves a block out, adds one, writes one anew, moves one, or drops those that begin with
      // braces. Only the chosen function is called later, so the counter goes up just when a block
      // is really added.
      const changed = [
        () => blocks.toSpliced(at, 1),
        () => blocks.toSpliced(at, 0, `новое w${++count}x`),
        () => blocks.toSpliced(at, 1, 'совсем другое'),
        () => blocks.toSpliced(at, 1).toSpliced(below(blocks.length), 0, blocks[at] as string),
        () => blocks.filter(block => !block.startsWith('{{')),
      ][below(5)]
      text = changed?.().join('\n\n') ?? text
    }
    const answer = rewrittenPage(text, html)
    // A refusal is a fair answer to a rough edit. It is counted, and the checks on the body are
    // left out.
    if ('refusal' in answer) {
      refused += 1
      continue
    }
    const { body } = answer
    const doc = storedHtmlToDoc(body)
    // Throws if the content breaks the schema. The comparison after it shows that reading and
    // storing the page once more changes nothing.
    doc.check()
    expect(canonicalizeNoteDocForPersist(doc), `seed ${seed}`).toBe(body)
    // Asked of the changed text, not of the former page: words that an edit took out may be gone.
    expect(
      wordsIn(text).filter(word => !body.includes(word)),
      `seed ${seed}`,
    ).toEqual([])
    // Splitting gives one piece more than there are occurrences, so fewer pieces mean that a part
    // was lost. Additional ones pass.
    const lost = PARTS.filter(part => body.split(part).length < html.split(part).length)
    expect(lost, `seed ${seed}`).toEqual([])
  }
  // Keeps the test from passing on refusals alone: of 25 pages at most 4 may be refused.
  expect(refused).toBeLessThan(RUNS / 5)
}, 600_000)
