// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { NoteReader } from '../read-html'
import { settleForeignCode } from './code'

const reader = new NoteReader(document.implementation.createHTMLDocument(''))

// In the second row the div of "a:" gets a line break and the br adds another, hence the empty
// line. In the third the empty head leaves a line break in front, which is cut off.
it.each([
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
  [
    'code without the empty head of its frame',
    '<p>а</p><pre><div><div><div></div></div><div><code class="language-bash">cd b\nls\n</code></div></div></pre>',
    '<p>а</p><div class="note-code-block note-code-bash" data-lang="bash" data-source="cd b\nls"><span class="note-code-source-store">cd b\nls</span></div>',
  ],
  ['a word out of code', '<pre><code>npm</code></pre>', '<p><code>npm</code></p>'],
])('%s', (_name, html, stored) => {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  // With true, a single line that is the whole paste, like "npm", is left alone; code with line
  // breaks becomes a block even then. The body is changed in place, so its HTML is read
  // afterwards.
  settleForeignCode(body, true)
  expect(reader.canonicalizeNoteHtmlForPersist(body.innerHTML)).toBe(stored)
})
