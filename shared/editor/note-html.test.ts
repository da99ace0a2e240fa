import { JSDOM } from 'jsdom'
import { DOMSerializer } from 'prosemirror-model'
import { describe, expect, it } from 'vitest'
import { canonicalizeNoteDocForPersist, docToHtml, NoteReader, zelkoraSchema } from './index'
import { randomDoc } from './testing'

const inert = new JSDOM('<!doctype html>').window.document
const reader = new NoteReader(inert)
const canonical = (html: string) => reader.canonicalizeNoteHtmlForPersist(html)

describe('a stored page', () => {
  it('comes back to the letter, whatever the schema can hold', () => {
    for (let seed = 1; seed <= 300; seed++) {
      const body = canonicalizeNoteDocForPersist(randomDoc(seed))
      const doc = reader.htmlToDoc(body)
      doc.check()
      expect(firstDifference(canonicalizeNoteDocForPersist(doc), body), `seed ${seed}`).toBe('')
    }
  })

  it('is what the editor itself would draw', () => {
    const drawer = DOMSerializer.fromSchema(zelkoraSchema)
    for (let seed = 1; seed <= 100; seed++) {
      const doc = reader.htmlToDoc(docToHtml(randomDoc(seed)))
      const drawn = inert.createElement('div')
      drawn.append(drawer.serializeFragment(doc.content, { document: inert }))
      const stored = inert.createElement('div')
      stored.innerHTML = docToHtml(doc)
      for (const line of stored.querySelectorAll('p')) {
        if (line.innerHTML === '<br>') line.replaceChildren()
      }
      for (const block of drawn.querySelectorAll('[data-zelkora-preserved-html]')) {
        block.outerHTML = block.getAttribute('data-zelkora-preserved-html') ?? ''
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
      'a struck text without a colour of its own',
      '<p><span style="text-decoration: line-through">а</span></p>',
      '<p><s>а</s></p>',
    ],
    ['a smaller heading', '<h4>а</h4>', '<p>а</p>'],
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
      'a picture outside a figure',
      '<p>а<img class="note-img-left" data-attachment-id="ab" src="x"></p>',
      '<p>а</p><figure class="note-img-figure note-img-left"><img src="x" data-attachment-id="ab"></figure>',
    ],
    [
      'a table with its tools among the rows',
      '<table class="note-table"><thead><tr><th class="note-table-row-num">1</th><th><div class="note-table-th-wrap"><span class="note-table-th-label">Имя</span><button class="note-table-sort">↑</button></div></th></tr></thead><tbody><tr class="note-table-filter-row"><td>x</td></tr></tbody></table>',
      '<table class="note-table" data-row-numbers="true" data-header-row="true"><tbody><tr><th class="note-table-header-cell note-table-header-cell--emphasis"><p>Имя</p></th></tr></tbody></table>',
    ],
  ])('%s', (_name, html, stored) => {
    expect(canonical(html)).toBe(stored)
    expect(canonical(stored)).toBe(stored)
  })
})

describe('hostile HTML', () => {
  it.each([
    '<img src=x onerror=alert(1)><p onclick="alert(1)">а</p><script>alert(1)</script>',
    '<a href=" java\tscript:alert(1)">а</a><a href="&#1;javascript:alert(1)">б</a>',
    '<div class="note-code-compare" onmouseover="alert(1)"><script>alert(1)</script><div class="note-code-block" onclick="alert(1)"><img src=x onerror=alert(1)>код</div></div>',
    '<div data-zelkora-preserved-html="&lt;img src=x onerror=alert(1)&gt;">а</div>',
    '<svg onload=alert(1)><animate onbegin=alert(1)></svg><iframe srcdoc="<script>alert(1)</script>"></iframe>',
    '<p style="color: red; background: url(javascript:alert(1))"><span style="color: expression(alert(1))">а</span></p>',
    '<table><tr><td style="background-color: red"; x=&quot; onclick=alert(1)">а</td></tr></table>',
    '<p>не закрыт <b>и <i>это</b> тоже</i><table><p>между',
  ])('keeps nothing that runs: %s', html => {
    const stored = canonical(html)
    expect(stored).not.toMatch(/alert|script|<svg|<iframe|url\(|\son\w+=/i)
    expect(canonical(stored)).toBe(stored)
  })
})

function firstDifference(a: string, b: string): string {
  if (a === b) return ''
  let at = 0
  while (a[at] === b[at]) at += 1
  const around = (text: string) => text.slice(Math.max(0, at - 80), at + 80)
  return `${around(a)}\n≠\n${around(b)}`
}
