// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { renderPageBodyForPreview } from './page-preview'

const titles = (id: string) => (id === 'n_1' ? ' Смета ' : null)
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
    expect(render(' a <b>b</b> & c', 'text')).toBe(
      '<pre class="note-page-embed-text"> a &lt;b&gt;b&lt;/b&gt; &amp; c</pre>',
    )
  })

  it('names what stands in it, without opening it', () => {
    const html = render(
      '<div class="note-page-embed" data-page-id="n_1"><div class="note-page-embed-mount"></div></div>' +
        '<div class="note-diagram-embed" data-diagram-id="d_2"></div>',
    )
    expect(html).toContain('data-embed-open-id="n_1"')
    expect(html).toContain('>↗ Смета<')
    expect(html).toContain('>↗ встроенный блок<')
    expect(html).not.toContain('note-page-embed-mount')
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
