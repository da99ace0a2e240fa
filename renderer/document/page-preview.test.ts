// @vitest-environment jsdom
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { describe, expect, it, vi } from 'vitest'
import { PageEmbedPreview, renderPageBodyForPreview } from './page-preview'

/**
 * Just `n_1` has a title, with blanks around it so that the trimming shows. For another id the
 * null makes the chip fall back to the translated label.
 */
const titles = (id: string) => (id === 'n_1' ? ' Смета ' : null)
/**
 * With null as the format the body is read as HTML; 'text' is the one value that takes the other
 * path.
 */
const render = (body: string, format: string | null = null) =>
  renderPageBodyForPreview(body, format, titles)

describe('a page shown in another one', () => {
  it.each([
    ['words', '<p>Чай</p>', true],
    ['nothing but empty blocks', '<h1></h1><p><br></p><ul></ul>', false],
    ['a picture alone', '<p></p><img src="data:image/png;base64,AAAA">', true],
    ['a line alone', '<hr>', true],
    ['what only looks like markup', '  ', false],
  ])('%s', (_, body, isShown) => {
    expect(render(body) !== '').toBe(isShown)
  })

  it('shows plain text as it is', () => {
    // The leading blank stays, since a text body is not trimmed, and serialising the `pre` escapes
    // what looks like tags.
    expect(render(' a <b>b</b> & c', 'text')).toBe(
      '<pre class="note-page-embed-text"> a &lt;b&gt;b&lt;/b&gt; &amp; c</pre>',
    )
  })

  it('names what stands in it, without opening it', () => {
    // Both embeds are replaced whole by a chip, so the mount inside the first goes with it. `d_2`
    // resolves to null and shows the general label.
    const html = render(
      '<div class="note-page-embed" data-page-id="n_1"><div class="note-page-embed-mount"></div></div>' +
        '<div class="note-diagram-embed" data-diagram-id="d_2"></div>',
    )
    expect(html).toContain('data-embed-open-id="n_1"')
    expect(html).toContain('>↗ Смета<')
    expect(html).toContain('>↗ встроенный блок<')
    expect(html).not.toContain('note-page-embed-mount')
  })

  it('counts a list on from where it begins', () => {
    // The number passes the cleaning as `data-start` and is then set on the list again, so other
    // attributes may stand before it.
    expect(render('<ol start="4"><li><p>Чай</p></li></ol>')).toMatch(/<ol [^>]*\bstart="4"/)
  })

  it.each([
    ['ru', 'Σ 1 250,5'],
    ['en', 'Σ 1,250.5'],
  ] as const)('adds up its tables in the language shown: %s', (locale, total) => {
    const rows = '<tr><td>1000</td></tr><tr><td>250.5</td></tr>'
    const table = `<table data-table-summary="true" data-note-aggs='["sum"]'>${rows}</table>`
    const html = renderPageBodyForPreview(table, null, titles, true, locale)
    // 1000 + 250.5 = 1250.5. Russian groups digits with a no-break space, which serialised HTML
    // writes as `&nbsp;`.
    expect(html.replaceAll('&nbsp;', ' ')).toContain(total)
  })

  it('takes code from its store, pictures from the store of files, and runs nothing', () => {
    const html = render(
      '<div class="note-code-block"><span class="note-code-source-store">a &lt; b</span></div>' +
        '<p onclick="x()">a<script>x()</script></p>' +
        '<img src="zelkora-attachment://n_1/a.png" onerror="x()">',
    )
    expect(html).toContain('<pre class="note-page-embed-code">a &lt; b</pre>')
    expect(html).toContain('src="/attachments/n_1/a.png"')
    expect(html).not.toContain('x()')
  })
})

it('opens what a link names, shows its own notes, and does nothing by a press on the text', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const frame = document.body.appendChild(document.createElement('div'))
  // This id lies around the preview, not in it: `closest` from the first paragraph climbs up to
  // it, and the click must still not open `n_shown`.
  frame.dataset.zelkoraItemId = 'n_shown'
  const opened: string[] = []
  const body =
    '<p>Чай</p><p><a href="zelkora://p/note/n_1" data-zelkora-item-id="n_1">Смета</a></p>' +
    '<div class="note-diagram-embed" data-diagram-id="d_1"></div>' +
    '<p><a href="#note1">1</a></p><p data-anchor-id="note1">Сноска</p>'
  const onOpenEmbed = (id: string) => opened.push(id)
  const preview = { body, bodyFormat: null, locked: false, onOpenEmbed }
  act(() => createRoot(frame).render(createElement(PageEmbedPreview, preview)))
  frame.querySelector('p')?.click()
  frame.querySelector('a')?.click()
  // React listens at the root, so the key press has to bubble. Enter on the chip is turned into a
  // click, which opens `d_1`.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })
  frame.querySelector('.note-embed-chip')?.dispatchEvent(enter)
  expect(opened).toEqual(['n_1', 'd_1'])

  const shown: unknown[] = []
  // The test's own window scrolls nowhere and moves nothing.
  Object.assign(Element.prototype, {
    animate() {},
    scrollIntoView(this: Element) {
      shown.push(this.textContent)
    },
  })
  // This link carries no item id, so the click falls through to the `#` case and scrolls to the
  // block whose `data-anchor-id` is `note1`.
  frame.querySelector<HTMLElement>('[href="#note1"]')?.click()
  expect(shown).toEqual(['Сноска'])
})
