/*
 * Runs sample markup through the sanitizer and compares the result with the exact string expected.
 * The cases go through one local helper, which also asks the quick check about the same markup, so
 * that the two functions of the module cannot drift apart. Elements and attributes come first,
 * then styles by tag, then the frame of live code blocks.
 */
import { JSDOM } from 'jsdom'
import { describe, expect, it } from 'vitest'
import { isCleanNoteHtml, sanitizeNoteHtml } from './note-sanitizer'

const { DOMParser } = new JSDOM().window
const sanitize = (html: string) => {
  const clean = sanitizeNoteHtml(html, new DOMParser())
  // The quick check answers false for anything that names the toolbar of a code block, even where
  // the sanitizer rightly keeps it, so there the expected answer turns round.
  expect(isCleanNoteHtml(clean)).toBe(!clean.includes('note-code-toolbar'))
  // Markup that the sanitizer changes must not count as clean. An empty result is left out: ' <br>
  // ' becomes '', yet the quick check accepts it, since br is a listed tag.
  if (clean !== html && clean !== '') expect(isCleanNoteHtml(html)).toBe(false)
  return clean
}

describe('the read-only form of a page', () => {
  const image = 'src="zelkora-attachment://n_1/a.png"'
  // Each row holds a name, the input and the exact output. The two spans mark the limit from both
  // sides: 50 stays and 51 goes. In the unknown element the quote is escaped twice, once for the
  // attribute shown and once more as text, hence &amp;quot;.
  it.each([
    ['nothing', ' <br> ', ''],
    ['a script and a style', '<p>a<script>b</script><style>c</style></p>', '<p>a</p>'],
    [
      'a picture in SVG, a button',
      '<p>a<svg><text>b</text></svg><button>c</button></p>',
      '<p>a</p>',
    ],
    [
      'an unknown element, as text',
      '<video src="a&quot;b"><b>c</b><u-x>d</u-x></video>',
      '&lt;VIDEO src="a&amp;quot;b"&gt;c&lt;U-X&gt;d&lt;/U-X&gt;&lt;/VIDEO&gt;',
    ],
    ['an empty one', '<p><iframe src="x"></iframe></p>', '<p>&lt;IFRAME src="x" /&gt;</p>'],
    ['events', '<p onclick="a" ONFOCUS="b" class="c" id="d">e</p>', '<p class="c">e</p>'],
    ['a script as an address', '<a href=" java\tScript:a">b</a>', '<a>b</a>'],
    ['one behind an entity', '<a href="java&#115;cript:a">b</a>', '<a>b</a>'],
    ['a page as an address', '<a href="data: text/html,a">b</a>', '<a>b</a>'],
    [
      'a link to an item',
      '<a href="zelkora://p/note/s">b</a>',
      '<a href="zelkora://p/note/s">b</a>',
    ],
    ['a picture', `<img ${image} width="20" height="2px">`, `<img ${image} width="20">`],
    ['a picture of the disk', '<img src="file:///a.png" alt="b">', '<img alt="b">'],
    [
      'a wide cell',
      '<table><tbody><tr><td colspan="50" rowspan="51">a</td></tr></tbody></table>',
      '<table><tbody><tr><td colspan="50">a</td></tr></tbody></table>',
    ],
    [
      'a check box',
      '<input type="checkbox" checked="" name="a">',
      '<input type="checkbox" checked="">',
    ],
    ['other fields', '<input type="text"><input type="search"><input>', ''],
    [
      'the search of an old table',
      '<input type="search" class="note-table-filter-input">',
      '<input type="search" class="note-table-filter-input">',
    ],
    ['what stands outside', '<p>a</p></div><p onclick="b">c</p>', '<p>a</p>'],
    [
      'a frameset in its place',
      '<frameset><noframes id="note-root"><img onerror="a"></noframes>',
      '',
    ],
  ])('%s', (_name, html, shown) => expect(sanitize(html)).toBe(shown))

  // A null in the third place means that the whole attribute goes, as for left alignment, which is
  // dropped as if it were not set.
  it.each([
    ['p', 'text-align: CENTER; color: #fff', 'text-align: center'],
    ['p', 'text-align: left', null],
    ['td', 'background-color: #FFF; width: 9px', 'background-color: #FFF'],
    [
      'td',
      'background-color: url(x); background-color: rgb(1, 2, 3)',
      'background-color: rgb(1, 2, 3)',
    ],
    ['mark', 'background-color: rgba(1,2,3,0.5); color: #fff', 'background-color: rgba(1,2,3,0.5)'],
    ['span', 'font-size: 12PX; color: red', 'font-size: 12px; color: red'],
    ['span', 'font-size: 14.0pt', 'font-size: 14.0pt'],
    [
      'span',
      'color: #123456; font-size: 120px; text-decoration: underline',
      'color: #123456; text-decoration: underline',
    ],
    ['span', 'color: #fff url(x); position: fixed', null],
    ['div', 'color: #fff', null],
  ])('a style of %s: %s', (tag, style, kept) => {
    // The HTML parser ignores a td outside of a table, so a cell needs the whole frame around it.
    const [open, close] = tag === 'td' ? ['<table><tbody><tr>', '</tr></tbody></table>'] : ['', '']
    const attribute = kept === null ? '' : ` style="${kept}"`
    expect(sanitize(`${open}<${tag} style="${style}">a</${tag}>${close}`)).toBe(
      `${open}<${tag}${attribute}>a</${tag}>${close}`,
    )
  })

  it('takes the empty frame of a live code block away, and keeps its source', () => {
    const store = '<span class="note-code-source-store">a</span>'
    const block = (chrome: string) =>
      `<div class="note-code-block" data-source="a">${chrome}${store}</div>`
    const scroll = '<div class="note-code-scroll"><div class="note-code-mount">a</div></div>'
    const trigger =
      '<div class="note-code-toolbar"><span class="note-code-lang-trigger"></span></div>'
    // Without the language trigger both toolbar and scroll go, the mount along with the scroll
    // around it; with it the block stays as it is.
    expect(sanitize(block(`<div class="note-code-toolbar"></div>${scroll}`))).toBe(block(''))
    expect(sanitize(block(trigger + scroll))).toBe(block(trigger + scroll))
  })
})
