// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import {
  type PendingPastedImage,
  transformPastedImagesHtml,
  vetRemoteImageUrl,
} from './pasted-images'
import { bytesOfDigits } from './rtf-pictures'

const GIF = `data:image/gif;base64,${btoa('GIF89a\x02\x00\x01\x00\x00\x00')}`

describe('pictures in pasted HTML', () => {
  it('wait as placeholders, stored ones stay, and what can not be fetched goes', () => {
    const stash = new Map<string, PendingPastedImage>()
    const stored = '<img src="zelkora-attachment://n_1/ab.png" data-attachment-id="ab">'
    const { html, tokens, refusals } = transformPastedImagesHtml(
      `<img src="${GIF}" data-attachment-id="old"><img src="https://example.org/a.png">${stored}` +
        '<img src="https://me:secret@example.org/"><img src="file:///C:/clip.png"><img src="cid:1">',
      stash,
    )
    const [first = '', second = ''] = tokens
    expect(html).toBe(
      `<img data-pending-token="${first}">` +
        `<img data-pending-token="${second}" data-pending-url="https://example.org/a.png">` +
        `${stored}<img src="cid:1">`,
    )
    expect(refusals).toEqual(['url', 'url'])
    expect(stash.get(first)).toMatchObject({ kind: 'data', dataUrl: GIF })
    expect(stash.get(second)).toMatchObject({ kind: 'remote', url: 'https://example.org/a.png' })
    expect(stash.get(first)?.operationId).toBe(stash.get(second)?.operationId)

    // A second pass finds nothing more to do.
    expect(transformPastedImagesHtml(html, stash)).toEqual({ html, tokens: [], refusals: [] })
  })

  it('come out of the same text in RTF where the HTML only names files', () => {
    const pict = (kind: string, digits: string) =>
      `{\\pict{\\*\\picprop{\\sp{\\sn a}{\\sv \\}}}}\\picw8\\${kind}\\bliptag-1{\\*\\blipuid 00ff}${digits}}`
    const shown = `{\\*\\shppict${pict('pngblip', '8950\r\n4e47')}}{\\nonshppict${pict('wmetafile8', '01')}}`
    const rtf = `{\\rtf1{\\*\\listpicture${pict('pngblip', 'ff')}} а ${shown} б ${pict('emfblip', '02')}}`
    const images = '<img src="file:///C:/1.png">а<img src="file:///C:/2.emf">'
    const stash = new Map<string, PendingPastedImage>()
    const { tokens, refusals } = transformPastedImagesHtml(images, stash, () => rtf)
    expect(refusals).toEqual(['url'])
    expect(stash.get(tokens[0] ?? '')).toMatchObject({ kind: 'digits', digits: '89504e47' })
    expect([...bytesOfDigits('89504E47')]).toEqual([0x89, 0x50, 0x4e, 0x47])
    // Which of them is which could only be guessed.
    expect(transformPastedImagesHtml(images, stash, () => `{${shown}}`).tokens).toEqual([])
  })

  it('come each for itself, beside drawn shapes and turned pictures', () => {
    const pict = (digits: string, width: number, more = '') =>
      `{\\*\\shppict{\\pict\\picwgoal${width * 15}\\pichgoal1500${more}\\pngblip ${digits}}}`
    const image = (width: number) =>
      `<img width=${width} height=100 src="file:///C:/clip_image00${width}.png" v:shapes="s${width}">`
    const read = (html: string, rtf: string) => {
      const stash = new Map<string, PendingPastedImage>()
      const { tokens, refusals } = transformPastedImagesHtml(html, stash, () => `{${rtf}}`)
      const found = tokens
        .map(token => stash.get(token))
        .map(each => each && 'digits' in each && each.digits)
      return [found, refusals]
    }
    const drawn =
      '{\\shp{\\*\\shpinst{\\sp{\\sn shapeType}{\\sv 1}}}{\\shprslt{\\pict\\wmetafile8 ee}}}'
    const turned = pict('04', 150)
    const rtf = `${pict('01', 200)}${drawn}${pict('02', 600, '\\picscalex50')}${turned}${pict('03', 200)}`
    const images = image(200) + image(70) + image(300) + image(180) + image(200)
    expect(read(images, rtf)).toEqual([['01', '02', '04', '03'], ['url']])
    // Which of two alike is missing could only be guessed.
    expect(read(image(200) + image(200) + image(300), pict('01', 200) + pict('02', 300))).toEqual([
      ['02'],
      ['url', 'url'],
    ])
  })

  it('are found where the HTML holds them only as VML', () => {
    const shape = (id: string, file: string) =>
      `<!--[if gte vml 1]><v:shapetype id="_x0000_t75"></v:shapetype><v:shape id="${id}" o:spid="_x0000_i1025" alt="План" style='width:75pt;height:30pt'><v:imagedata src="${file}" o:title=""/></v:shape><![endif]-->`
    const both = `${shape('a', 'file:///1.png')}<![if !vml]><img src="file:///2.png" v:shapes="a"><![endif]>`
    const rtf = '{{\\pict\\pngblip 01}{\\pict\\pngblip 02}}'
    const stash = new Map<string, PendingPastedImage>()
    const pasted = `<p>${both}</p><p>${shape('b', 'file:///3.png')}</p>`
    const { html, tokens } = transformPastedImagesHtml(pasted, stash, () => rtf)
    expect(tokens.map(token => stash.get(token))).toMatchObject([
      { digits: '01' },
      { digits: '02' },
    ])
    expect(html).toContain(
      `<img alt="План" width="100" height="40" data-pending-token="${tokens[1]}">`,
    )
  })

  it('are found before the web page has loaded them', () => {
    const late = [
      'src="" data-src="https://example.org/a.png"',
      `src="${GIF}" data-lazy-src="//example.org/b.png"`,
      'srcset="https://example.org/c,1.png 300w,https://example.org/c,2.png 600w"',
      `src="${GIF}" data-src="/d.png"`,
    ]
    const stash = new Map<string, PendingPastedImage>()
    const html = late.map(attributes => `<img ${attributes}>`).join('')
    expect(transformPastedImagesHtml(html, stash).refusals).toEqual(['url'])
    expect([...stash.values()].map(source => 'url' in source && source.url)).toEqual([
      'https://example.org/a.png',
      'https://example.org/b.png',
      'https://example.org/c,2.png',
    ])
  })

  it('are letters where a chat has drawn its emoji', () => {
    const chat = ['🎉', '❤', '👩‍💻', '1️⃣', '🇷🇺', 'a']
      .map(alt => `<img src="https://example.org/e.png" alt="${alt}">`)
      .join('')
    const { html, tokens } = transformPastedImagesHtml(`<p>Ура ${chat}</p>`, new Map())
    expect(html).toMatch(/^<p>Ура 🎉❤👩‍💻1️⃣🇷🇺<img alt="a"/u)
    expect(tokens).toHaveLength(1)
  })

  it('are letters where a page has drawn the formulas of a sentence', () => {
    const formula =
      '<img class="mwe-math-fallback-image-inline" src="https://example.org/media/math/render/svg/1" alt="{\\displaystyle x^{2}}">'
    const page = `<p>Пусть ${formula}, <img class="text-center" src="https://example.org/latex/a-text.png" alt="IMG_1"></p><p>${formula}</p>`
    const { html, tokens } = transformPastedImagesHtml(page, new Map())
    expect(html).toMatch(/^<p>Пусть x\^\{2\}, <img /)
    expect(tokens).toHaveLength(2)
  })

  it.each([
    ['https://example.org/a.png', true],
    ['ftp://example.org/a.png', false],
    ['/a.png', false],
    [`https://example.org/${'a'.repeat(2048)}`, false],
  ])('takes %s: %s', (address, isTaken) => expect(vetRemoteImageUrl(address).ok).toBe(isTaken))
})
