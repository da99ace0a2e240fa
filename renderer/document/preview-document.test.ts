// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { buildPreviewSrcDoc, isSvgSource } from './preview-document'
import { neutralizeMarkup, withoutTargets } from './preview-targets'

describe('a preview’s document', () => {
  // Parsed as a browser would, so the checks see elements and attributes rather than text.
  const read = (html: string) => new DOMParser().parseFromString(html, 'text/html')

  it('holds the bridge and its stamp only when asked', () => {
    const plain = read(buildPreviewSrcDoc('a', 'markdown'))
    expect(plain.querySelector('script')).toBeNull()
    expect(plain.querySelector('meta')?.content).not.toContain('script-src')
    // Holds the two characters that the stamp escapes: it is written as `a&amp;&quot;b`, and
    // parsing must give the same name back.
    const gen = 'a&"b'
    const live = read(buildPreviewSrcDoc('a', 'markdown', { searchBridge: true, gen }))
    expect(live.documentElement.dataset.gen).toBe(gen)
    expect(live.querySelector('p')?.dataset.src).toBe('0')
  })

  it('has no policy but its own', () => {
    // The source's own `http-equiv` is taken out with the other targets, which leaves the one that
    // `documentAround` writes.
    const source = '<html><head><meta http-equiv="Content-Security-Policy"><body>a'
    const page = read(buildPreviewSrcDoc(source, 'html'))
    expect(page.querySelectorAll('[http-equiv]')).toHaveLength(1)
  })
})

// Among the cases: a quoted `>` does not end the tag, `data-href` is not `href`, `article` is not
// `a`, and an unclosed quote swallows the rest as its value.
it.each([
  ['<a href="b" title="c">d</a>', '<a title="c">d</a>'],
  ["<A title='>' data-href=x HREF=y>d</A>", "<A title='>' data-href=x>d</A>"],
  ['<a title="b"href="c">', '<a title="b">'],
  ["<a title=it's href=b>isn't</a>", "<a title=it's>isn't</a>"],
  ['<meta http-equiv=refresh content="0">', '<meta content="0">'],
  ['<article href="b">a href="c"</article>', '<article href="b">a href="c"</article>'],
  ['<a title="b href=c', '<a title="b href=c'],
])('takes the targets out of %s', (html, kept) => expect(neutralizeMarkup(html)).toBe(kept))

it('finds a link that a comment hides', () => {
  // Read as text, the quote opened in the comment runs up to the one after `href=`, so the real
  // link is missed; the parser finds it.
  expect(withoutTargets('<!-- <a title=" --><a href="b">c</a>')).not.toContain('href')
})

it('tells a drawing from a page that holds one', () => {
  expect(isSvgSource('<?xml version="1.0"?>\n<!-- a -->\n<SVG>')).toBe(true)
  expect(isSvgSource('<p><svg></svg></p>')).toBe(false)
})
