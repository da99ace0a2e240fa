// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { NoteReader } from '../../../shared/editor'
import { settleForeignHtml } from './foreign-html'

/**
 * One reader with an empty document of its own serves all the cases.
 */
const reader = new NoteReader(document.implementation.createHTMLDocument(''))

// Each row holds a name, the copied HTML and the form to be stored. In the first, rgb(31, 35, 40)
// spans only 9 between its channels, below the limit of 60, so it goes; #ff0000 spans 255 and
// stays. The 14px goes because of the text-stroke property, which the 18pt of the second row
// lacks.
it.each([
  [
    'text of a browser in the colours of its page',
    '<span style="color: rgb(31, 35, 40); font-size: 14px; -webkit-text-stroke-width: 0px; background-color: rgb(255, 255, 255)">а </span><span style="color: #ff0000">б</span>',
    '<p>а <span style="color: #ff0000">б</span></p>',
  ],
  [
    'text of an office program',
    '<p style="background: white"><span style="color: black; font-size: 18pt">а</span><span style="background: yellow">б</span></p>',
    '<p><span style="font-size: 18pt">а</span><mark style="background-color: yellow">б</mark></p>',
  ],
  [
    'code with its indentation',
    '<p>а</p><div class="highlight-source-js"><pre><span>if (a) {</span>\n    b &lt; 1\n}\n</pre></div>',
    '<p>а</p><div class="note-code-block note-code-javascript" data-lang="javascript" data-source="if (a) {\n    b &lt; 1\n}"><span class="note-code-source-store">if (a) {\n    b &lt; 1\n}</span></div>',
  ],
  [
    'code that has an element for each line',
    '<div style="white-space: pre;"><div><span>a:</span></div><br><div>  b</div></div>',
    '<div class="note-code-block note-code-plaintext" data-lang="plaintext" data-source="a:\n\n  b"><span class="note-code-source-store">a:\n\n  b</span></div>',
  ],
  ['a word out of code', '<pre><code>npm</code></pre>', '<p><code>npm</code></p>'],
])('%s', (_name, html, stored) => {
  // The result passes through the reader too, so the expected strings show both steps: the yellow
  // background becomes a mark element only there.
  expect(reader.canonicalizeNoteHtmlForPersist(settleForeignHtml(html))).toBe(stored)
})
