/*
 * Drives previews, diagrams and the read-only form in a real browser page and checks what they
 * report and draw. Each test opens its own page, calls the renderers there through `window.forms`
 * and closes the page at the end. Preview tests talk to a sandboxed frame by messages:
 * `openPreview` builds the frame and starts the record in `window.received`, `send` posts to the
 * frame, and `last` reads the newest record. `openPreview` has to come first, and answers are
 * polled for because they arrive asynchronously.
 */
import type { Frame, Page } from '@playwright/test'
import { expect, test } from './document-page'

/**
 * Callbacks given to `evaluate` run in the page, where these exist. The import is a type only, so
 * it loads nothing into the test process.
 */
declare const window: Window & {
  forms: typeof import('./document-forms').forms
  received: Record<string, unknown>[]
}

/**
 * The ampersand and the quote have a meaning in markup, so messages match only if the value gets
 * into the frame's document unharmed.
 */
const GEN = 'a&"b'

async function openPreview(page: Page, source: string): Promise<Frame> {
  await page.evaluate(
    ({ source, gen }) => {
      // The record and its listener are set up before the frame exists, or its first message could
      // be missed.
      window.received = []
      window.addEventListener('message', ({ data }) => {
        // These come after whatever has scrolled it, and now and then while it is used.
        if (!/^zelkora:preview-(?:place|input)$/.test(data.type)) window.received.push(data)
      })
      const frame = document.createElement('iframe')
      // Without `allow-same-origin` the frame has an opaque origin: the page can't reach into its
      // document and has to use messages.
      frame.setAttribute('sandbox', 'allow-scripts')
      frame.style.cssText = 'width: 600px; height: 300px'
      frame.srcdoc = window.forms.buildPreviewSrcDoc(source, 'markdown', {
        searchBridge: true,
        gen,
      })
      document.body.append(frame)
    },
    { source, gen: GEN },
  )
  // A message posted before the frame's script listens would be lost, so nothing is sent until it
  // reports ready.
  await expect.poll(() => last(page)).toMatchObject({ type: 'zelkora:preview-search-ready' })
  const frame = page.frames()[1]
  if (!frame) throw new Error('The preview has no frame')
  return frame
}

function last(page: Page) {
  return page.evaluate(() => window.received.at(-1))
}

/**
 * The target has to be `*`, as an opaque origin can't be named. Passing another `gen` imitates a
 * message for a different document.
 */
async function send(page: Page, type: string, fields: object, gen = GEN): Promise<void> {
  await page.evaluate(
    message => document.querySelector('iframe')?.contentWindow?.postMessage(message, '*'),
    { type: `zelkora:preview-${type}`, gen, ...fields },
  )
}

test('the read-only form of a page holds a list of any length', async ({ documentPage }) => {
  const page = await documentPage.open()
  // Two million characters are compared inside the page, so that only a boolean has to travel
  // back.
  const isWhole = await page.evaluate(() => {
    const list = `<ul>${'<li>а</li>'.repeat(200_000)}</ul>`
    return window.forms.readOnly(list) === list
  })
  expect(isWhole).toBe(true)
  await page.close()
})

test('a preview finds words and shows the chosen one', async ({ documentPage }) => {
  const page = await documentPage.open()
  const filler = 'слово\n\n'.repeat(40)
  // `İ` grows to two code units in lower case, so offsets taken from lowered text would miss the
  // word after it. The 6000 letters exceed the limit of 5000 matches.
  await openPreview(
    page,
    `a a_ a1 A\n\n${filler}# Конец\n\nпоследнее İ слово\n\n${'x'.repeat(6000)}`,
  )
  const options = { caseSensitive: false, regexp: false, wholeWord: false, active: null }
  let seq = 0
  // Every search gets a new number, so the poll can't take the answer to an earlier one for its
  // own.
  async function search(fields: object) {
    await send(page, 'search', { ...options, seq: ++seq, ...fields })
    await expect.poll(() => last(page)).toMatchObject({ seq })
    return last(page)
  }
  // `a` and `A` count; `a_` and `a1` don't, as underscores and digits belong to the word.
  expect(await search({ query: 'a', wholeWord: true })).toMatchObject({ count: 2, activeIndex: -1 })
  expect(await search({ query: 'a', caseSensitive: true })).toMatchObject({ count: 3 })
  // The empty alternative matches everywhere, yet only the four matches with text count: `a`, `a`,
  // `a1` and `A`.
  expect(await search({ query: 'A\\d*|', regexp: true })).toMatchObject({ count: 4 })
  // An invalid expression gives an ordinary answer with no matches, not an error.
  expect(await search({ query: '(', regexp: true })).toMatchObject({ count: 0, capped: false })
  expect(await search({ query: 'x' })).toMatchObject({ count: 5000, capped: true })
  // Forty filler words and the last one make 41. Index 999 is beyond them, so the last match, 40,
  // becomes the active one.
  expect(
    await search({ query: 'СЛОВО', active: { kind: 'index', index: 999 }, scroll: true }),
  ).toMatchObject({ count: 41, activeIndex: 40 })
  const frame = page.frames()[1]
  expect(await frame?.evaluate(() => scrollY)).toBeGreaterThan(500)
  expect(
    await frame?.evaluate(() => {
      // A highlight is a set of ranges; its first shows which text is really marked.
      const [range] = CSS.highlights.get('preview-search-active') ?? []
      return range instanceof Range && range.toString()
    }),
  ).toBe('слово')

  // Its block holds no match: the block itself comes into view.
  const active = { kind: 'block', offset: 0, ordinal: 3 }
  expect(await search({ query: 'слово', active, scroll: true })).toMatchObject({ activeIndex: -1 })
  expect(await frame?.evaluate(() => scrollY)).toBe(0)

  // Meant for an earlier document.
  await send(page, 'search', { ...options, seq: 99, query: 'a' }, 'old')
  // This search also serves as a fence: messages arrive in order, so once it is answered, an
  // answer to number 99 would have been recorded too. A lone space finds nothing although the text
  // has spaces.
  expect(await search({ query: ' ' })).toMatchObject({ count: 0 })
  expect(await page.evaluate(() => window.received.some(message => message.seq === 99))).toBe(false)
  await page.close()
})

test('a preview keeps in step with its source', async ({ documentPage }) => {
  const page = await documentPage.open()
  const blocks = Array.from({ length: 60 }, (_, at) => `Абзац ${String(at).padStart(2, '0')}`)
  const source = blocks.join('\n\n')
  const frame = await openPreview(page, source)
  // Two-digit numbers make every block ten characters long with its blank line, so block n begins
  // at 10n.
  const step = 'Абзац 00\n\n'.length

  await send(page, 'spy', { enabled: true, margin: 0 })
  await expect.poll(() => last(page)).toMatchObject({ offset: 0, atEnd: false })
  // Halfway between two blocks of the source is halfway between their places in the view.
  await send(page, 'scroll', { offset: 20.5 * step, length: source.length })
  // Offset 205 lies between block 20 at 200 and block 21 at 210; the report gives the start of the
  // former.
  await expect.poll(() => last(page)).toMatchObject({ offset: 20 * step, atEnd: false })
  const tops = await frame.evaluate(() =>
    [20, 21].map(at => document.querySelectorAll('p')[at]?.getBoundingClientRect().top ?? 0),
  )
  // With the view's top edge midway, one block starts as far above it as the other below, so the
  // sum is near zero. Two pixels allow for rounding.
  expect(Math.abs((tops[0] ?? 0) + (tops[1] ?? 0))).toBeLessThan(2)
  await send(page, 'scroll', { offset: source.length, length: source.length })
  await expect.poll(() => last(page)).toMatchObject({ atEnd: true })

  // A changed block is replaced; the others stay the elements that they were.
  await frame.evaluate(() => {
    // The mark is a property of the element object, not an attribute, so an element rebuilt from
    // HTML wouldn't have it.
    for (const block of document.querySelectorAll('p')) Object.assign(block, { isOld: true })
  })
  // Eight characters become 27 and one block becomes two, so everything after it moves by 19.
  const changed = source.replace('Абзац 30', 'Тридцатый абзац\n\nи ещё один')
  const html = await page.evaluate(
    text => window.forms.buildPreviewBodyHtml(text, 'markdown', { anchors: true }),
    changed,
  )
  await send(page, 'update', { html, offset: null, length: null })
  await expect
    .poll(() =>
      frame.evaluate(() =>
        [...document.querySelectorAll('p')].flatMap(block =>
          'isOld' in block ? [] : [block.textContent],
        ),
      ),
    )
    .toEqual(['Тридцатый абзац', 'и ещё один'])
  const offsets = await frame.evaluate(() =>
    [...document.querySelectorAll('p')].map(block => Number(block.dataset.src)),
  )
  // Kept elements need new offsets too: the last block moves from 590 to 609.
  expect(offsets.at(-1)).toBe(changed.indexOf('Абзац 59'))
  await page.close()
})

test('a preview passes on the keys that belong to the program', async ({ documentPage }) => {
  const page = await documentPage.open()
  const frame = await openPreview(page, 'Текст')
  await frame.locator('p').click()
  // Nothing was selected: whoever shows the preview can take the keyboard back.
  await expect.poll(() => last(page)).toMatchObject({ kind: 'mouseup' })
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+Alt+f')
  // `Control+Alt+f` goes out as a general hotkey, not as `find`. `code` names the physical key,
  // whatever the keyboard layout.
  await expect
    .poll(() => last(page))
    .toMatchObject({ type: 'zelkora:preview-hotkey', code: 'KeyF', ctrlKey: true, altKey: true })
  for (const [keys, key] of [
    ['Control+f', 'find'],
    ['Control+Shift+O', 'outline'],
    ['Escape', 'escape'],
  ] as const) {
    await page.keyboard.press(keys)
    await expect.poll(() => last(page)).toMatchObject({ key })
  }
  // The polls see only the newest message; the exact total also catches one that was sent twice or
  // needlessly.
  expect(await page.evaluate(() => window.received.length)).toBe(7)
  await page.close()
})

test('draws Mermaid in both themes, and says what is wrong', async ({ documentPage }) => {
  const page = await documentPage.open()
  // Counting elements before and after shows whether drawing, failed attempts included, leaves
  // anything behind in the page.
  const elements = () => page.evaluate(() => document.querySelectorAll('body *').length)
  const before = await elements()
  // At the same time: each keeps its own theme.
  const results = await page.evaluate(() =>
    Promise.all([
      window.forms.renderMermaidSvg('flowchart LR\n  a[Начало] --> b[Конец]', 'light'),
      window.forms.renderMermaidSvg('flowchart LR\n  a[Начало] --> b[Конец]', 'dark'),
      window.forms.renderMermaidSvg('flowchart LR\n  a[Начало --> ', 'light'),
      window.forms.renderMermaidSvg('слова', 'light'),
      window.forms.renderMermaidSvg('  ', 'light'),
    ]),
  )
  const [light, dark, ...failed] = results.map(result => (result.ok ? result.svg : result.error))
  expect(results.map(({ ok }) => ok)).toEqual([true, true, false, false, false])
  expect(light).toContain('Начало')
  expect(light).not.toBe(dark)
  // A failure has to be told in words: neither an empty message nor a drawing of the error will
  // do.
  expect(failed.every(message => message !== '' && !message?.includes('<svg'))).toBe(true)
  expect(await elements()).toBe(before)
  await page.close()
})

test('draws every diagram that one can begin with', async ({ documentPage }) => {
  const page = await documentPage.open()
  const failed = await page.evaluate(async () => {
    const { templates, renderMermaidSvg } = window.forms
    const results = await Promise.all(
      templates.map(({ source }) => renderMermaidSvg(source, 'light')),
    )
    // Failures come back with the template's id, so the assertion itself names the diagrams that
    // broke.
    return results.flatMap((result, at) =>
      result.ok ? [] : `${templates[at]?.id}: ${result.error}`,
    )
  })
  expect(failed).toEqual([])
  await page.close()
})

test('a diagram’s source reaches neither the page nor others', async ({ documentPage }) => {
  // The counter belongs to the worker and outlives a single test, so only the difference counts.
  const before = documentPage.foreignCalls()
  const page = await documentPage.open()
  const ran: string[] = []
  page.on('console', message => ran.push(message.text()))
  // Backticks let the script stand inside attributes with either kind of quote.
  const run = 'console.log(`RAN`)'
  const foreign = documentPage.foreign
  // The sources try scripts in labels and links, images from a foreign address, looser settings,
  // and styles that close their own rule to hide the body.
  const sources = [
    `flowchart LR\n a["<img src=x onerror=${run}>"] --> b\n click a "javascript:${run}"`,
    `flowchart LR\n a["<img src='${foreign}/a.png'>"]\n b@{ img: "${foreign}/b.png" }`,
    `%%{init: {"securityLevel": "loose", "themeCSS": "} body { display: none } a {"}}%%\nflowchart LR\n a["<b onclick=${run}>x</b>"]`,
    '%%{init: {"fontFamily": "x; } body { display: none } a { b: c"}}%%\nflowchart LR\n a',
    'flowchart LR\n a\n classDef x fill:red;} body{display:none\n class a x',
    `---\nconfig:\n  securityLevel: loose\n  htmlLabels: true\n---\nflowchart LR\n a["<iframe srcdoc='<script>${run}</script>'></iframe>"]`,
    `sequenceDiagram\n participant A\n link A: x @ javascript:${run}\n A->>A: <script>${run}</script>`,
  ]
  for (const source of sources) {
    const isVisible = await page.evaluate(async source => {
      const result = await window.forms.renderMermaidSvg(source, 'light')
      const host = document.createElement('div')
      host.style.cssText = 'width: 400px; height: 200px'
      document.body.append(host)
      // Refusing to draw is an acceptable outcome; whatever is drawn goes into the live page,
      // where it could take effect.
      if (result.ok) window.forms.renderMermaidView(host, result.svg)
      for (const element of host.querySelectorAll('*')) {
        // Some handlers and links act only on a click, so every element gets one.
        element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
      }
      return getComputedStyle(document.body).display !== 'none'
    }, source)
    expect(isVisible, source).toBe(true)
  }
  // Nothing signals that a request or script did not happen, so late ones get time to show up.
  await page.waitForTimeout(500)
  expect(ran.filter(text => text.startsWith('RAN'))).toEqual([])
  expect(documentPage.foreignCalls() - before).toBe(0)
  await page.close()
})

test('a diagram fits its frame, zooms and pans', async ({ documentPage }) => {
  const page = await documentPage.open()
  await page.evaluate(() => {
    const host = document.createElement('div')
    // Of the 516 pixels 500 are left for the drawing, so its 1000 units fit at 50 %.
    host.style.width = '516px'
    document.body.append(host)
    const svg = '<svg viewBox="0 0 1000 500" width="100%" style="max-width: 1000px"></svg>'
    window.forms.renderMermaidView(host, svg, { mode: 'hug' })
  })
  const host = page.locator('.mermaid-view')
  // The accessible name stays the same while the visible text follows the zoom, so this locator
  // keeps matching.
  const percent = host.getByRole('button', { name: 'Натуральный размер (100 %)' })
  const drawing = host.locator('.mermaid-view-scroll > svg')
  await expect(percent).toHaveText('50 %')
  await expect(host).toHaveCSS('height', '296px')
  await expect(drawing).toHaveCSS('width', '500px')

  await percent.click()
  await expect(drawing).toHaveCSS('width', '1000px')
  await expect(host).toHaveCSS('height', '296px')
  await drawing.hover({ position: { x: 300, y: 150 } })
  const scroll = host.locator('.mermaid-view-scroll')
  const offset = () => scroll.evaluate(element => [element.scrollLeft, element.scrollTop])
  // Hovering may itself have scrolled the view, so the wheel is measured from the current
  // position.
  const [, top = 0] = await offset()
  await page.mouse.wheel(0, 40)
  await expect.poll(offset).toEqual([expect.any(Number), top + 40])
  await expect(percent).toHaveText('100 %')

  await scroll.evaluate(element => element.scrollTo(0, 0))
  const box = await host.boundingBox()
  // The drawing begins 8 pixels inside the host, so this is point (300, 100) of the visible area.
  const at = { x: (box?.x ?? 0) + 308, y: (box?.y ?? 0) + 108 }
  await page.mouse.move(at.x, at.y)
  await page.mouse.down()
  await page.mouse.move(at.x - 100, at.y - 60)
  await page.mouse.up()
  // The pointer returns after the button is released: the view must not follow it, and the zoom
  // below needs this position.
  await page.mouse.move(at.x, at.y)
  await expect.poll(offset).toEqual([100, 60])

  // What lies under the pointer stays there: 400 and 160 of the diagram.
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, -40)
  await page.keyboard.up('Control')
  await expect(percent).toHaveText('125 %')
  // Scrolled by 100 and 60, the pointer is over 400 and 160. At 125 % these lie at 500 and 200,
  // which leaves a scroll of 200 and 100.
  expect(await offset()).toEqual([400 * 1.25 - 300, 160 * 1.25 - 100])

  await host.getByRole('button', { name: 'Вписать целиком' }).click()
  await expect(percent).toHaveText('50 %')
  await host.evaluate(element => window.forms.destroyMermaidView(element as HTMLElement))
  await expect(page.locator('.mermaid-view')).toHaveCount(0)
  await page.close()
})
