// @vitest-environment jsdom
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, it, vi } from 'vitest'
import { openSource } from '../../backend/import/open-source'
import type { SourceReader } from '../../backend/import/source'
import { EmlReader } from '../../backend/import/sources/eml'
import { EnexReader } from '../../backend/import/sources/enex'
import { enex, enexNote } from '../../backend/import/testing'
import { outsideHtmlToPage } from '../../backend/texts/outside-html'
import { openPage } from '../../renderer/page-editor/editor/testing'
import { convertFileChipToTable } from '../../renderer/page-editor/files/chip-convert'
import { canonicalizeNoteDocForPersist, markdownToDoc } from '../../shared/editor'

// A text of another program reads the same, whichever way it comes in.

// The reader of e-mails knows the bytes of files by it.
vi.stubGlobal('ArrayBuffer', Buffer.alloc(1).buffer.constructor)

/**
 * One folder serves every test here and is removed only after the last. A later file of the same
 * name therefore overwrites the earlier one, and it has to be read before the next is written. The
 * folder is not empty by then, so its removal has to be recursive.
 */
const folder = mkdtempSync(join(tmpdir(), 'zelkora-ways-in-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * Writes the text at once, before a reader is made, and gives back the options that the readers
 * share. The const assertion keeps the locale a literal type through the spreads below.
 */
const source = (name: string, content: string) => {
  const path = join(folder, name)
  writeFileSync(path, content)
  return { path, locale: 'ru', incoming: { folder, key: null } } as const
}

/**
 * Asks a reader for one path and gives the body of the first entry that has one. The path is the
 * reader's own key, which need not be a file name: the mail is asked for as "a.eml", the clipped
 * note as "a". Returning out of the loop also closes the reader's iterator, so nothing after that
 * entry is read.
 */
async function imported(reader: SourceReader, path: string): Promise<string> {
  const items = new Map([[path, { itemId: 'n_1', href: 'zelkora://p/note/n' }]])
  const board = { status: new Map(), priority: new Map() }
  for await (const entry of reader.read({ wanted: new Set([path]), items, board })) {
    // Entries come in several shapes. This test skips those without a body and narrows the type
    // for the others.
    if ('body' in entry) return entry.body
  }
  // A reader that yields no body fails here with a plain reason, not later in a comparison of
  // pages.
  throw new Error('Nothing came')
}

/**
 * Each way takes the same HTML and gives the HTML of the page. Some answer at once and some with a
 * promise, so callers await them all. The keys become names of tests, and "noted" is also filtered
 * by its name below: rename it in both places.
 */
const waysIn = {
  pasted(html: string) {
    // A new empty editor for each paste, so that no text of an earlier row can stand in the page.
    // Its value has to be read before it is destroyed.
    const session = openPage('')
    const clipboardData = {
      // Gives an empty string for every other type, as a clipboard does for a format that it does
      // not hold. The page can come from the HTML alone.
      getData: (type: string) => (type === 'text/html' ? html : ''),
      items: [],
    }
    // A plain event with the clipboard laid onto it. The cast goes through unknown because the
    // added object has only the two members set above.
    const event = Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent
    // Runs the editor's own paste logic on the HTML. The event goes along for the paste handlers
    // that look into the clipboard themselves.
    session.view.pasteHTML(html, event)
    const page = session.getValue()
    session.destroy()
    return page
  },
  captured: (html: string) => outsideHtmlToPage(html, new Map(), 'ru'),
  // The HTML is read as Markdown that may hold tags, then brought into the form in which pages are
  // kept. Without the second step the comparison would be with another spelling of the same page.
  noted: (html: string) => canonicalizeNoteDocForPersist(markdownToDoc(html, { isNote: true })),
  sent(html: string) {
    // The empty line ends the headers; without it the HTML would be read as one of them. The
    // charset is named because the file is written in UTF-8 and the texts are mostly Cyrillic.
    const mail = `Subject: a\nContent-Type: text/html; charset=utf-8\n\n${html}`
    return imported(new EmlReader({ ...source('a.eml', mail), kind: 'eml' }), 'a.eml')
  },
  clipped(html: string) {
    // The note is titled "a" and asked for by that, not by the name of the file, since such a file
    // can hold many notes.
    const file = source('a.enex', enex(enexNote('a', html)))
    return imported(new EnexReader({ ...file, kind: 'enex' }), 'a')
  },
}

const li = (...items: string[]) => items.map(item => `<li><p>${item}</p></li>`).join('')
const th = (name: string) =>
  `<th class="note-table-header-cell note-table-header-cell--emphasis"><p>${name}</p></th>`
/**
 * The source stands twice, in an attribute and in the text, and is not escaped here. Expected code
 * must therefore hold no quotes, ampersands or angle brackets.
 */
const code = (language: string, source: string) =>
  `<div class="note-code-block note-code-${language}" data-lang="${language}" data-source="${source}"><span class="note-code-source-store">${source}</span></div>`
/**
 * The mark of a list item as a word processor writes it into the text. It must not come through as
 * words, but it tells the kind of list: "1." gives a numbered one, "·" one with bullets.
 */
const sign = (mark: string) =>
  `<span style="mso-list:Ignore">${mark}<span>&nbsp;&nbsp; </span></span>`
/**
 * Words lifted out of the flow, with a style that may hide them. After a drawn ½ the hidden "0,5"
 * repeats it and goes. Beside a mere picture it is the only text and stays. A clip of 9 by 9
 * pixels still shows something, so there it stays too.
 */
const clipped = (style: string) => `<span style="position: absolute; ${style}">0,5</span>`

// Each row holds a name, the HTML and the page that every way must give. The first four rows begin
// with words and run through all five ways; the others begin with a tag and leave out "noted".
// Raised text shows how fine the cases are: 99 after 3 gives 3⁹⁹, rt after e gives e^rt, a+b after
// x needs parentheses and gives x^(a+b), and st after 1 is no exponent and gives 1st. In the
// spreadsheet row 2/1/2026 could be January or February; its day number 46054, counted from
// 1899-12-30, settles it as 2026-02-01.
describe.each([
  [
    'raised and lowered digits, keys and comments',
    '5 × 10<sup>6</sup>, 3<sup>99</sup>, H<sub>2</sub>O, 1<sup>st</sup>, <kbd>Ctrl</kbd><!-- да? -->',
    '<p>5 × 10⁶, 3⁹⁹, H₂O, 1st, Ctrl</p>',
  ],
  [
    'exponents that have no small letters',
    '10<sup>−pH</sup>, 10<sup>–5</sup>, N<sub>0</sub>e<sup>−kt</sup>, e<sup>rt</sup>, x<sup>a+b</sup>, 2<sup>k-1</sup>, 10<sup>x</sup>',
    '<p>10^(−pH), 10⁻⁵, N₀e^(−kt), e^rt, x^(a+b), 2^(k-1), 10^x</p>',
  ],
  [
    'what is raised without being an exponent',
    'Чай<sup>TM</sup>, Чай<sup>X</sup>, 2<sup>nd</sup>, 2<sup>-й</sup>, XX<sup>e</sup>, n<sup>o</sup>, 1,5<sup>a</sup>, 7<sup>a-c</sup>, да<sup>[1]</sup>, нет<sup>*</sup>',
    '<p>ЧайTM, ЧайX, 2nd, 2-й, XXe, no, 1,5a, 7a-c, да[1], нет*</p>',
  ],
  [
    'parts that fold',
    'а\n\n<details><summary>Ещё</summary>б</details>',
    '<p>а</p><p>Ещё</p><p>б</p>',
  ],
  [
    'digits that are raised and lowered by their style',
    '<p>3<span style="vertical-align: super">99</span>, H<span style="vertical-align: sub">2</span>O</p>',
    '<p>3⁹⁹, H₂O</p>',
  ],
  [
    'small headings',
    '<h4>а</h4><p>б</p><h6 align="center">в</h6>',
    '<h3>а</h3><p>б</p><h3 style="text-align: center">в</h3>',
  ],
  [
    'what was hidden, but for data',
    '<style>.x { display: none } @media (max-width: 600px) { .y { display: none } p { color: red } }</style><p>а<span class="x">б</span><span hidden>б</span></p><p class="y">в</p><table><tr><td>1</td><td>2</td></tr><tr style="display:none"><td>3</td><td>4</td></tr></table><p>г</p>',
    '<p>а</p><p>в</p><table class="note-table"><tbody><tr><td><p>1</p></td><td><p>2</p></td></tr><tr><td><p>3</p></td><td><p>4</p></td></tr></tbody></table><p>г</p>',
  ],
  [
    'texts for screen readers, but for those that tell what is drawn',
    `<p><span>½</span>${clipped('clip: rect(0px, 0px, 0px, 0px)')} стакана, ½${clipped('clip-path: inset(50%)')}, ½${clipped('width: 1px; height: 1px; overflow: hidden')}</p>
      <p><svg><path d="M0 0"/></svg>${clipped('clip: rect(0 0 0 0)')}</p><p>${clipped('clip: rect(0 9px 9px 0)')} г</p>`,
    '<p>½ стакана, ½, ½</p><p>0,5</p><p>0,5 г</p>',
  ],
  [
    'words that only their places part',
    `<div style="display: flex"><span>Мука</span><span>250 г</span></div>
      <p><span style="display: inline-block; width: 60px">2</span><span>400 г</span></p>
      <p><b style="margin: 0 12px 0 0">3</b><span>400 г</span></p>
      <p><span style="float: left">4</span>400 г</p>
      <p><span>5</span><span style="padding-left: .5em">400 г</span></p>
      <p>6<input value="400">г</p>`,
    '<p>Мука 250 г</p><p>2 400 г</p><p><strong>3</strong> 400 г</p><p>4 400 г</p><p>5 400 г</p><p>6 400 г</p>',
  ],
  [
    'words that boxes only adorn',
    `<p><span style="float: left; padding: 8px">О</span>днажды, <code style="padding: 2px 6px">а</code>б,
      <span style="margin: 0 8px">в</span>, <span style="display: inline-block; width: 1em">1</span><span style="display: inline-block; width: 1em">2</span></p>`,
    '<p>Однажды, <code>а</code>б, в, 12</p>',
  ],
  [
    'fields of a form',
    '<p>На <select><option>2</option><option selected>4</option></select> человек, <input value="300"> г<input type="hidden" value="а"><input type="password" value="б"></p>',
    '<p>На 4 человек, 300 г</p>',
  ],
  [
    'lines of code',
    '<p>а</p><pre class="language-python">if a:<br>    b = 1\n    c = 2</pre><p>б</p>',
    `<p>а</p>${code('python', 'if a:\n    b = 1\n    c = 2')}<p>б</p>`,
  ],
  [
    'lines of code that are parts of a grid, or have their numbers beside them',
    `<p>а</p><pre><code style="display: grid"><span>if a:</span><span>  b</span></code></pre><p>б</p>
      <pre><span style="display: flex"><span>if a:</span>\n</span><span style="display: flex"><span>  b</span><span> = 1</span></span></pre><p>в</p>`,
    `<p>а</p>${code('plaintext', 'if a:\n  b')}<p>б</p>${code('plaintext', 'if a:\n  b = 1')}<p>в</p>`,
  ],
  [
    'lists of a word processor',
    `<p class="MsoListParagraph" style="mso-list:l0 level1 lfo1">${sign('1.')}а</p><p class="MsoListParagraph" style="mso-list:l0 level2 lfo1">${sign('·')}б</p><p>в</p>`,
    `<ol><li><p>а</p><ul>${li('б')}</ul></li></ol><p>в</p>`,
  ],
  [
    'the colour of words, but none of paper and ink',
    '<p style="color: #222; background: white; font-size: 11pt">а <span style="color: #c00000">б</span></p>',
    '<p>а <span style="color: #c00000">б</span></p>',
  ],
  [
    'the title of a table, whose first row names its columns',
    '<p>а</p><table><caption>б</caption><tr><th>в</th><th>г</th></tr><tr><td>1</td><td>2</td></tr></table><p>д</p>',
    `<p>а</p><p>б</p><table class="note-table" data-header-row="true"><tbody><tr>${th('в')}${th('г')}</tr><tr><td><p>1</p></td><td><p>2</p></td></tr></tbody></table><p>д</p>`,
  ],
  [
    'amounts and days of a spreadsheet that speaks another language',
    `<style>table { mso-displayed-decimal-separator: "\\."; mso-displayed-thousand-separator: "\\," }</style><table><tr><td align="right">85,000</td><td data-sheets-value='{"1":3,"3":46054}'>2/1/2026</td></tr></table><p>а</p>`,
    '<table class="note-table"><tbody><tr><td><p style="text-align: right">85 000</p></td><td><p>2026-02-01</p></td></tr></tbody></table><p>а</p>',
  ],
  [
    'amounts and days that only other cells tell',
    '<table><tr><td>12/31/2025</td><td>1,277,850</td></tr><tr><td>3/4/2026</td><td><b>85,000</b></td></tr></table><p>а</p>',
    '<table class="note-table"><tbody><tr><td><p>2025-12-31</p></td><td><p>1 277 850</p></td></tr><tr><td><p>2026-03-04</p></td><td><p><strong>85 000</strong></p></td></tr></tbody></table><p>а</p>',
  ],
  [
    'lines that are parted by line feeds',
    '<p style="white-space: break-spaces">а\nб</p>',
    '<p>а<br>б</p>',
  ],
  [
    'empty lines',
    '<div>а</div><div><br></div><div>б<br></div><br><div>в</div>',
    '<p>а</p><p><br></p><p>б</p><p><br></p><p>в</p>',
  ],
])('%s', (_name, html, page) => {
  // A text that begins with a block of HTML is no Markdown.
  const ways = Object.entries(waysIn).filter(([way]) => way !== 'noted' || !html.startsWith('<'))
  // One test for each way, so a failure names the way that differs. The strings are compared
  // exactly: even another order of attributes fails.
  it.each(ways)('%s', async (_way, read) => expect(await read(html)).toBe(page))
})

describe('cells without any markup say by themselves what they mean', () => {
  // The first row settles the second. 12/31/2025 can only have its month first, so 3/4/2026 is the
  // fourth of March. 1,277,850 has two commas, so they part thousands, and 85,000 is no decimal.
  const rows = [
    ['12/31/2025', '1,277,850'],
    ['3/4/2026', '85,000'],
  ]
  // Takes the text right behind each opening paragraph tag. Empty paragraphs and those that begin
  // with another tag give nothing, and the cut after four leaves out what follows the table.
  const cellsIn = (page: string) => page.match(/(?<=<p>)[^<]+/g)?.slice(0, 4)
  const written = ['2025-12-31', '1 277 850', '2026-03-04', '85 000']

  it('pasted', () => {
    const session = openPage('')
    // Tabs between cells and line feeds between rows, as spreadsheets copy plain text.
    const text = rows.map(row => row.join('\t')).join('\n')
    const clipboardData = { getData: (type: string) => (type === 'text/plain' ? text : '') }
    const event = Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent
    session.view.pasteText(text, event)
    expect(cellsIn(session.getValue())).toEqual(written)
    session.destroy()
  })

  it('out of a file', async () => {
    const session = openPage(
      '<div class="note-file-chip" data-file-id="f" data-filename="а.csv"></div>',
    )
    const sheet = { name: 'а', rows, totalRows: 2, truncated: false }
    // The last argument hands over the sheet, so no file has to exist. The id "f" has to match
    // that of the chip in the page.
    await convertFileChipToTable(session.view, 'f', async () => ({ sheets: [sheet] }))
    expect(cellsIn(session.getValue())).toEqual(written)
    session.destroy()
  })

  it('imported, and no cell of an own export', async () => {
    // A Markdown table needs a header, so the first row becomes it. Its cells are expected
    // converted as well.
    const [header, row] = rows.map(row => `| ${row.join(' | ')} |`)
    const text = [header, '|---|---|', row].join('\n')
    const day = '2026-03-05T10:00:00.000Z'
    // The same table under front matter, which is all that sets it apart from a.md. Its cells must
    // come out as they were written: 3/4/2026 stays 3/4/2026.
    source('own.md', `---\ntitle: a\ncreated: ${day}\nupdated: ${day}\n---\n\n${text}`)
    const { incoming, locale } = source('a.md', text)
    // Both files are written before the folder is opened. Files of earlier tests may lie there as
    // well, which does no harm, as only the wanted path is asked for.
    const reader = openSource({ kind: 'folder', path: folder, locale, incoming })
    expect(cellsIn(await imported(reader, 'a.md'))).toEqual(written)
    expect(cellsIn(await imported(reader, 'own.md'))).toEqual(rows.flat())
  })
})

// A preformatted block became a code block in the rows above; here each one must become a
// paragraph. Line feeds turn into breaks, and the two spaces before the second line get a span
// that keeps them from collapsing.
it.each(['sent', 'clipped'] as const)('letters in plain text keep their links: %s', async way => {
  const letter =
    '<pre wrap="">Чай,\n  мята</pre><pre>Где: <a href="https://tea.example/">тут</a>\nИван</pre>'
  expect(await waysIn[way](letter)).toBe(
    '<p>Чай,<br><span style="white-space: pre-wrap">  </span>мята</p><p>Где: <a href="https://tea.example/">тут</a><br>Иван</p>',
  )
})

it('a picture that was not loaded yet can be looked up', () => {
  // The source is only an inline placeholder, and the real address waits in the data attribute.
  // The link has to lead to the latter, with the alternative text as its words.
  const picture = '<img src="data:image/gif;base64,R0" data-src="https://a.example/b.jpg" alt="а">'
  expect(waysIn.captured(picture)).toMatch(/<a href="https:\/\/a.example\/b.jpg"[^>]*>а<\/a>/)
})

it.each(['captured', 'sent'] as const)('drawn emoji and formulas are text: %s', async way => {
  // Both pictures share one address, so only the alternative text can tell an emoji from a
  // formula. The formula loses its displaystyle wrapper and leaves x^{2}.
  const drawn = (alt: string) => `<img src="https://a.example/math/render/svg/1" alt="${alt}">`
  expect(await waysIn[way](`<p>Да ${drawn('👍')}, ${drawn('{\\displaystyle x^{2}}')}</p>`)).toBe(
    '<p>Да 👍, x^{2}</p>',
  )
})

// HTML parsers drop row and cell tags that stand outside a table, and the two cells would run
// together as one text.
it('rows that were selected without their table are one when they are captured', () => {
  expect(waysIn.captured('<tr><td>Антверпен</td><td>12</td></tr>')).toBe(
    '<table class="note-table"><tbody><tr><td><p>Антверпен</p></td><td><p>12</p></td></tr></tbody></table>',
  )
})

it('a button of an e-mail that is a picture says where it leads', async () => {
  const button =
    '<p><a href="https://a.example/"><img src="https://a.example/b" alt="Отчёт"></a></p>'
  // Only the link is looked for, so what surrounds it in the page may change.
  expect(await waysIn.sent(button)).toContain('<a href="https://a.example/">Отчёт</a>')
})
