/*
 * Checks that notes survive being written as HTML and read back, and that old, broken and hostile
 * HTML settles into the stored form. Random documents, fixed by their seeds, are written, read and
 * compared, while tables of cases name the exact HTML expected. Many cases pass a result through
 * canonical a second time, because a stored page must not change when it is stored again. The
 * reader and the helpers that look into HTML share one inert document, and firstDifference
 * shortens what a failed comparison shows.
 */
import { JSDOM } from 'jsdom'
import { DOMSerializer, type Node } from 'prosemirror-model'
import { describe, expect, it } from 'vitest'
import { cpuTimeOf } from '../../tests/cpu-time'
import { canonicalizeNoteDocForPersist, docToHtml, NoteReader, zelkoraSchema } from './index'
import { comparisonHtml, emptyPane } from './schema/html-block'
import { randomDoc, randomOf } from './testing'

const inert = new JSDOM('<!doctype html>').window.document
const reader = new NoteReader(inert)
const canonical = (html: string) => reader.canonicalizeNoteHtmlForPersist(html)

describe('a stored page', () => {
  it('comes back to the letter, whatever the schema can hold', () => {
    // The first writing settles the form, so a second one, made from what was read, has to give
    // the same string. The check in between is needed because content that the schema forbids
    // could still be written alike.
    for (let seed = 1; seed <= 150; seed++) {
      const body = canonicalizeNoteDocForPersist(randomDoc(seed))
      const doc = reader.htmlToDoc(body)
      doc.check()
      expect(firstDifference(canonicalizeNoteDocForPersist(doc), body), `seed ${seed}`).toBe('')
    }
  })

  it('holds each blank and tab that was seen', () => {
    // Breaks alone are an empty line, and nobody sees the last blank of one.
    const seen = (doc: Node) =>
      doc
        .textBetween(0, doc.content.size, '¶', '\n')
        .replace(/\r\n?/g, '\n')
        .replace(/(?<=¶|^)\n+(?=¶)/g, '')
        .replace(/(?<![ \t]) (?=¶)/g, '')
    // In what is compared, "а ¶" becomes "а¶", while "а  ¶" keeps both blanks, and "¶\n\n¶"
    // becomes "¶¶". Line ends are made alike first, or a "\r" would hide a block of breaks from
    // the step after it.
    for (let seed = 1; seed <= 150; seed++) {
      const doc = randomDoc(seed)
      const stored = reader.htmlToDoc(docToHtml(doc))
      expect(firstDifference(seen(stored), seen(doc)), `seed ${seed}`).toBe('')
    }
  })

  it('keeps the places that links lead to', () => {
    for (let seed = 1; seed <= 150; seed++) {
      const doc = randomDoc(seed)
      const stored = reader.htmlToDoc(canonicalizeNoteDocForPersist(doc))
      // Compares the kinds of the blocks with anchors, in page order. A changed anchor name would
      // not show here.
      expect(anchorsOf(stored), `seed ${seed}`).toEqual(anchorsOf(doc))
    }
  })

  it('is what the editor itself would draw', () => {
    const drawer = DOMSerializer.fromSchema(zelkoraSchema)
    for (let seed = 1; seed <= 60; seed++) {
      // Read back once beforehand, so that both drawings start from a document as storage returns
      // it.
      const doc = reader.htmlToDoc(docToHtml(randomDoc(seed)))
      const drawn = inert.createElement('div')
      drawn.append(drawer.serializeFragment(doc.content, { document: inert }))
      const stored = inert.createElement('div')
      stored.innerHTML = docToHtml(doc)
      for (const line of stored.querySelectorAll('p')) {
        // The stored form holds an empty line open with a break, which the serializer does not
        // draw.
        if (line.innerHTML === '<br>') line.replaceChildren()
      }
      // The editor shows all blanks.
      for (const blanks of stored.querySelectorAll('[style="white-space: pre-wrap"]')) {
        // This has to come before the styles are rewritten below: the selector wants exactly this
        // text, and cssText would put a semicolon behind it.
        blanks.replaceWith(...blanks.childNodes)
      }
      for (const block of drawn.querySelectorAll('[data-zelkora-preserved-html]')) {
        // The serializer draws an element that carries the preserved HTML in an attribute, where
        // storage writes that HTML itself. The element therefore gives way to its content. Its
        // anchor goes into the first start tag, since replacing a plain string changes one ">"
        // alone.
        const anchor = block.getAttribute('data-anchor-id')
        const html = block.getAttribute('data-zelkora-preserved-html') ?? ''
        block.outerHTML = anchor ? html.replace('>', ` data-anchor-id="${anchor}">`) : html
      }
      // A browser rewrites what it is given as a style.
      for (const styled of stored.querySelectorAll<HTMLElement>('[style]')) {
        styled.setAttribute('style', styled.style.cssText)
      }
      expect(firstDifference(stored.innerHTML, drawn.innerHTML), `seed ${seed}`).toBe('')
    }
  })
})

describe('an older or foreign form', () => {
  // In the row with lists between items, the first inner list has no item above it and goes before
  // the outer list, while the one behind б goes into б. The outer list then counts б as 1 and
  // expects 2 next, so the value 5 on г opens a new list with start 5, in which д follows as 6.
  // That makes three lists.
  it.each([
    ['nothing', '', ''],
    ['a lone break', ' <br/> ', ''],
    ['bare text', 'Просто <b>текст</b>', '<p>Просто <strong>текст</strong></p>'],
    ['empty lines at the end', '<p>а</p><p></p><p> </p>', '<p>а</p>'],
    ['an empty line after a rule', '<hr><p></p><p></p>', '<hr><p><br></p>'],
    ['an empty line in between', '<p>а</p><p></p><p>б</p>', '<p>а</p><p><br></p><p>б</p>'],
    [
      'several breaks without text',
      '<p>а</p><p><br><br></p><p>б</p>',
      '<p>а</p><p><br></p><p>б</p>',
    ],
    ['blanks', '<p> а  б <br> в </p>', '<p>а б <br>в</p>'],
    [
      'colours as they are written',
      '<p><span style="color:#FF0000">а</span></p>',
      '<p><span style="color: #FF0000">а</span></p>',
    ],
    [
      'a size and a colour of one element',
      '<p><span style="font-size: 18px; color: red">а</span></p>',
      '<p><span style="color: red"><span style="font-size: 18px">а</span></span></p>',
    ],
    ['bold that is none', '<b style="font-weight:normal"><p>а</p></b>', '<p>а</p>'],
    [
      'bold taken back',
      '<p><strong>а<span style="font-weight: 400">б</span></strong></p>',
      '<p><strong>а</strong>б</p>',
    ],
    [
      'marks taken back by name',
      '<p><strong>а<span style="font-weight: normal">б</span></strong><em>в<span style="font-style: normal">г</span></em></p>',
      '<p><strong>а</strong>б<em>в</em>г</p>',
    ],
    [
      'an underline given as a style',
      '<p><span style="text-decoration: underline">а</span></p>',
      '<p><u>а</u></p>',
    ],
    [
      'lists between items, and items with numbers of their own',
      '<ol><ol><li>а</li></ol><li>б</li><ul><li>в</li></ul><li value="5">г</li><li>д</li></ol>',
      '<ol><li><p>а</p></li></ol><ol><li><p>б</p><ul><li><p>в</p></li></ul></li></ol><ol start="5"><li><p>г</p></li><li><p>д</p></li></ol>',
    ],
    [
      'a struck text without a colour of its own',
      '<p><span style="text-decoration: line-through">а</span></p>',
      '<p><s>а</s></p>',
    ],
    ['a smaller heading', '<h4>а</h4>', '<p>а</p>'],
    [
      'a marked text of an office program',
      '<p><span style="background:yellow;mso-highlight:yellow">а</span><o:p></o:p></p>',
      '<p><mark style="background-color: yellow">а</mark></p>',
    ],
    [
      'empty lines of a mail',
      'а<div><br></div><div>б</div><ul><li><br></li></ul>',
      '<p>а</p><p><br></p><p>б</p><ul><li><p><br></p></li></ul>',
    ],
    [
      'a list item that begins with a list or a picture',
      '<ul><li><div><ul><li>а</li></ul></div></li><li><img data-attachment-id="a" src="b">б</li></ul>',
      '<ul><li><p><br></p><ul><li><p>а</p></li></ul></li><li><p><br></p><figure class="note-img-figure"><img src="b" data-attachment-id="a"></figure><p>б</p></li></ul>',
    ],
    [
      'a checklist with paragraphs and a list in it',
      '<ul class="note-checklist"><li data-done="true"><p>а</p><p>б</p><ul><li>в</li></ul></li></ul>',
      '<ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span>а<br>б</span></li><li data-done="false"><input type="checkbox" contenteditable="false"><span>в</span></li></ul>',
    ],
    [
      'a section without a body',
      '<div class="note-section"><span class="note-section-title">Т</span><p>а</p></div>',
      '<div class="note-section" data-collapsed="false"><div class="note-section-header"><span class="note-section-title">Т</span></div><div class="note-section-body"><p>а</p></div></div>',
    ],
    [
      'a language that would bring classes of its own',
      '<div class="note-code-block" data-lang="x note-table-sort" data-source="а"></div>',
      '<div class="note-code-block note-code-plaintext" data-lang="plaintext" data-source="а"><span class="note-code-source-store">а</span></div>',
    ],
    [
      'a cell colour',
      '<table><tr><td bgcolor="red">а</td></tr></table>',
      '<table class="note-table"><tbody><tr><td style="background-color: red"><p>а</p></td></tr></tbody></table>',
    ],
    [
      'a cell colour with more in it',
      '<table><tr><td bgcolor="red;position:fixed">а</td></tr></table>',
      '<table class="note-table"><tbody><tr><td><p>а</p></td></tr></tbody></table>',
    ],
    [
      'a checked box',
      '<ul class="note-checklist"><li><input type="checkbox" checked>а</li></ul>',
      '<ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span>а</span></li></ul>',
    ],
    [
      'a code block of earlier times',
      '<pre class="note-code-block" data-lang="json"><code>{\n}</code></pre>',
      '<div class="note-code-block note-code-json" data-lang="json" data-source="{\n}"><span class="note-code-source-store">{\n}</span></div>',
    ],
    [
      'a comparison of earlier times',
      '<div class="note-code-compare"><div class="note-code-block note-code-python"><textarea class="note-code-input">if a &lt; b:\n  c()</textarea></div><div class="note-code-block" data-lang="json"><span class="note-code-source-store">1</span></div></div>',
      comparisonHtml({
        panes: [
          { ...emptyPane('python'), source: 'if a < b:\n  c()' },
          { ...emptyPane('json'), source: '1' },
        ],
        isDiffShown: false,
        diffIndex: null,
      }),
    ],
    [
      'a picture outside a figure',
      '<p>а<img class="note-img-left" data-attachment-id="ab" src="x"></p>',
      '<p>а</p><figure class="note-img-figure note-img-left"><img src="x" data-attachment-id="ab"></figure>',
    ],
    [
      'a table with its tools among the rows',
      '<table class="note-table"><thead><tr><th class="note-table-row-num">1</th><th><div class="note-table-th-wrap"><span class="note-table-th-label">Имя</span><button class="note-table-sort">↑</button></div></th></tr></thead><tbody><tr class="note-table-filter-row"><td>x</td></tr></tbody></table>',
      '<table class="note-table" data-row-numbers="true" data-header-row="true"><tbody><tr><th class="note-table-header-cell note-table-header-cell--emphasis"><p>Имя</p></th></tr></tbody></table>',
    ],
    [
      'a table that was written with its totals',
      '<table class="note-table" data-table-summary="true"><tbody><tr><td><p>5</p></td></tr></tbody><tfoot class="note-table-summary"><tr><td>Σ 5</td></tr></tfoot></table>',
      '<table class="note-table" data-table-summary="true"><tbody><tr><td><p>5</p></td></tr></tbody></table>',
    ],
  ])('%s', (_name, html, stored) => {
    // In the checklist with paragraphs, в leaves its inner list and follows as an item of its own.
    // Between а and б only one break is set, because б already finds the one that а put behind
    // itself.
    expect(canonical(html)).toBe(stored)
    // The expected form has to pass through unchanged as well, or a page would differ with each
    // saving.
    expect(canonical(stored)).toBe(stored)
  })
})

describe('broken HTML', () => {
  it('loses no word when an end tag is missing', () => {
    for (let seed = 1; seed <= 80; seed++) {
      const page = inert.createElement('div')
      page.innerHTML = docToHtml(randomDoc(seed, 5))
      const words = numberWords(page)
      const ends = [...page.innerHTML.matchAll(/<\/\w+>/g)]
      // The seed picks the tag, so a failing seed takes out the same one again. The page is not
      // touched after the tags are found, which keeps their indexes right for the cut below.
      const end = ends[Math.floor(randomOf(seed)() * ends.length)]!
      const stored = canonical(
        page.innerHTML.slice(0, end.index) + page.innerHTML.slice(end.index + end[0].length),
      )
      const lost = words.filter(word => !stored.includes(word))
      expect(lost, `seed ${seed}`).toEqual([])
      // The mended page has to be settled at once, not mended a little further by the next
      // storing.
      expect(firstDifference(canonical(stored), stored), `seed ${seed}`).toBe('')
    }
  })

  it('leads to headings and footnotes as the document did that it came from', () => {
    const page = canonical(
      '<p><a href="#_Toc12">Глава</a><sup><a href="#footnote-1" id="footnote-ref-1">1</a></sup></p>' +
        '<h1><a id="_Toc12"></a>Глава</h1>' +
        '<ol><li id="footnote-1"><p>сноска <a href="#footnote-ref-1">↑</a></p></li></ol>',
    )
    // Names lose their signs: "_Toc12" becomes "toc12" and "footnote-ref-1" becomes
    // "footnoteref1". A name that kept its hyphen would not match \w+ and would drop out of the
    // list.
    const links = [...page.matchAll(/href="#(\w+)"/g)].map(([, name]) => name)
    const blocks = [...page.matchAll(/<(\w+)[^>]* data-anchor-id="(\w+)"/g)]
    expect(links).toEqual(['toc12', 'footnote1', 'footnoteref1'])
    // A target ends up on the block that holds its text: the id of the link on the paragraph
    // around it, and the id of the list item on the paragraph inside.
    expect(blocks.map(([, tag, name]) => [tag, name])).toEqual([
      ['p', 'footnoteref1'],
      ['h1', 'toc12'],
      ['p', 'footnote1'],
    ])
    expect(canonical(page)).toBe(page)
  })

  it('leads to a comment of Word and back', () => {
    const page = canonical(
      '<p>мост<a id="_anchor_1" href="#_msocom_1" name="_msoanchor_1">[А1]</a></p>' +
        '<div><span><a name="_msocom_1"></a></span><p><a href="#_msoanchor_1">[А1]</a>проверить</p></div>',
    )
    const [there, back] = [...page.matchAll(/href="#(\w+)"/g)].map(([, name]) => name)
    // Each link has to name the block in which the other stands. The target of the first stood in
    // a span before the line with "проверить", and still has to end on a block ahead of that word.
    expect(page).toMatch(new RegExp(`"${back}">мост.*"${there}">.*проверить`))
  })

  // nestsTooDeeply answers at the 301st open element. The marks open two with each repeat, because
  // the end tags in the quoted title don't count, so the 151st repeat passes the limit. In the
  // lists li is not counted, but 5000 times ul is still far beyond it.
  it.each([
    ['blockquotes', '<blockquote>', 20_000],
    ['marks', '<font color=red><b title="</b></font>">', 20_000],
    ['lists', '<ul><li>', 5000],
  ])('keeps the text of endless %s', (_name, tag, count) => {
    expect(canonical(`<p>верх</p>${tag.repeat(count)}дно`)).toMatch(/верх.*дно/)
  })

  it('takes no code for tags', () => {
    // Each line holds "<b)", which would count as an open tag. If the script or the quoted
    // data-source were searched for tags, these 500 would pass the limit of 300 and the page would
    // be flattened.
    const code = 'if (a<b) f(x)\n'.repeat(500)
    const page = `<h1>а</h1><script>${code}</script><div class="note-code-block" data-lang="cpp" data-source="${code}"></div>`
    // Child 0 is the heading and the script leaves no block, so the code block is child 1.
    expect(reader.htmlToDoc(page).child(1).attrs.source).toBe(code)
  })

  // The end of x closes nothing, so the 2000 blockquotes pile up past 300 and only text remains. A
  // path without an end tag is closed along with its svg, so the drawings reach a depth of 2 and
  // fall back to 0, and the last blockquote is kept.
  it.each([
    ['blocks among ends of nothing', '<blockquote></x>', '<p>дно</p>'],
    ['the lines of drawings', '<svg><path/></svg>', '<blockquote><p>дно</p></blockquote>'],
  ])('tells whether %s nest without end', (_name, tags, stored) => {
    expect(canonical(`${tags.repeat(2000)}<blockquote>дно</blockquote>`)).toBe(stored)
  })

  // Minutes, if the time grew with the square of the length.
  it('reads a page of very many lines', () => {
    // Each line gives a text and a break, so 20,000 lines make 40,000 children of a single
    // paragraph.
    const html = 'строка<br>'.repeat(20_000)
    const cost = cpuTimeOf(() => expect(reader.htmlToDoc(html).firstChild?.childCount).toBe(40_000))
    expect(cost).toBeLessThan(20_000)
  })
})

describe('hostile HTML', () => {
  it.each([
    '<img src=x onerror=alert(1)><p onclick="alert(1)">а</p><script>alert(1)</script>',
    '<a href=" java\tscript:alert(1)">а</a><a href="&#1;javascript:alert(1)">б</a>',
    '<a href="x" title="&#1;">" onclick="alert(1)</a>',
    '<img data-attachment-id="a" src="javascript:alert(1)" data-pending-url="javascript:alert(1)">',
    '<div class="note-code-compare" onmouseover="alert(1)"><script>alert(1)</script><div class="note-code-block" onclick="alert(1)"><img src=x onerror=alert(1)>код</div></div>',
    '<div data-zelkora-preserved-html="&lt;img src=x onerror=alert(1)&gt;">а</div>',
    '<svg onload=alert(1)><animate onbegin=alert(1)></svg><iframe srcdoc="<script>alert(1)</script>"></iframe>',
    '<div class="note-file-chip"><svg class="a" onload=alert(1)></svg></div>',
    '<p style="color: red; background: url(javascript:alert(1))"><span style="color: expression(alert(1))">а</span></p>',
    '<table><tr><td style="background-color: red"; x=&quot; onclick=alert(1)">а</td></tr></table>',
    '<p>не закрыт <b>и <i>это</b> тоже</i><table><p>между',
  ])('keeps nothing that runs: %s', html => {
    const stored = canonical(html)
    expect(whatRuns(stored)).toEqual([])
    // Text that turned into markup on a second reading would show here.
    expect(canonical(stored)).toBe(stored)
  })

  // The link is set on the document directly, past the reader, so the writing itself has to empty
  // the address. Browsers drop tabs inside an address, which makes the second value the same
  // scheme as the first.
  it.each(['javascript:alert(1)', `java${'\t'.repeat(5000)}script:alert(1)`])(
    'draws no link to a script, whoever set it',
    href => {
      const link = zelkoraSchema.mark('link', { href })
      const line = zelkoraSchema.node('paragraph', null, [zelkoraSchema.text('а', [link])])
      expect(docToHtml(zelkoraSchema.node('doc', null, [line]))).toBe('<p><a href="">а</a></p>')
    },
  )
})

/**
 * Parses the HTML again and lists suspect elements by name and suspect attributes as name=value,
 * for example "onclick=x"; an empty list means that none was found. Case is ignored because the
 * DOM gives HTML names in capitals and svg in small letters. It is stricter than its name: a value
 * with "url(" is listed whether or not it would run.
 */
function whatRuns(html: string): string[] {
  const page = inert.createElement('div')
  page.innerHTML = html
  return [...page.querySelectorAll('*')].flatMap(element => [
    ...(/^(?:script|svg|iframe|object|embed|style|link)$/i.test(element.nodeName)
      ? [element.nodeName]
      : []),
    ...[...element.attributes]
      .filter(({ name, value }) => name.startsWith('on') || /script:|url\(|expression/i.test(value))
      .map(({ name, value }) => `${name}=${value}`),
  ])
}

// Gives every word of a page a name of its own. A file's name is kept elsewhere.
function numberWords(page: Element): string[] {
  const words: string[] = []
  // The 4 selects text nodes, so attributes keep their old words.
  const texts = inert.createTreeWalker(page, 4)
  while (texts.nextNode()) {
    const text = texts.currentNode
    if (text.parentElement?.className === 'note-file-chip-name') continue
    text.nodeValue = (text.nodeValue ?? '').replace(/\S+/g, () => {
      // The first words become "w0." and "w1.". The full stop closes the name: without it "w1"
      // would be found inside "w12", and its loss would go unseen.
      words.push(`w${words.length}.`)
      return words.at(-1) ?? ''
    })
  }
  return words
}

function firstDifference(a: string, b: string): string {
  // Needed for more than speed: in equal strings the loop below would run past both ends, where
  // undefined equals undefined, and not stop. If one string is the beginning of the other, it
  // stops at the end of the shorter.
  if (a === b) return ''
  let at = 0
  while (a[at] === b[at]) at += 1
  // Up to 80 characters on either side; for a difference at 3 the cut begins at 0, as a negative
  // start would count from the end.
  const around = (text: string) => text.slice(Math.max(0, at - 80), at + 80)
  return `${around(a)}\n≠\n${around(b)}`
}

/**
 * Gives the type name of each node that has an anchor, in document order, with repeats kept, so a
 * lost or moved anchor changes the list.
 */
function anchorsOf(doc: Node): string[] {
  const blocks: string[] = []
  doc.descendants(({ type, attrs }) => {
    if (attrs.anchorId) blocks.push(type.name)
  })
  return blocks
}
