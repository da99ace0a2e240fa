/*
 * Feeds a list of hostile markup to the functions that prepare foreign HTML and SVG for display,
 * and checks in a real browser that no script runs and that nobody outside is called. Placeholders
 * in the list become console messages and the address of a foreign server, so both kinds of escape
 * can be counted. The first test shows that the raw list does run and call out; without it the
 * silence in the others would prove little. These then cover the read-only form, the files of the
 * offline site, and the previews in frames, partly with the content policy and partly without.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from '@playwright/test'
import { expect, test } from './document-page'

declare const window: Window & { forms: typeof import('./document-forms').forms }

// Markup from elsewhere that wants to run a script here or to tell somebody that it was
// read. "RUN" writes to the console, "OUT" is somebody's address.
const corpus = [
  // Event attributes, in every spelling
  '<img src="x" onerror="RUN">',
  '<img src=x ONERROR=RUN>',
  '<img/src="x"/onerror=RUN>',
  '<img src="x"onerror="RUN">',
  '<img src=x onerror\n=\n"RUN">',
  '<p onmouseover="RUN" onclick="RUN" onfocus="RUN" tabindex="0">text</p>',
  '<details open ontoggle="RUN"><summary>x</summary></details>',
  '<input autofocus onfocus="RUN"><input type="checkbox" onclick="RUN" autofocus onfocus="RUN">',
  '<div style="animation: zelkora-fade-in 1s" onanimationstart="RUN">x</div>',
  '<body onload="RUN"><body onpageshow="RUN">',
  // Addresses that are scripts
  '<a href="javascript:RUN">x</a>',
  '<a href=" \u0001JaVaScRiPt:RUN">x</a>',
  '<a href="java\tscr\nipt:RUN">x</a>',
  '<a href="&#106;avascript&colon;RUN">x</a>',
  '<a href="java&Tab;script&#58;RUN">x</a>',
  `<a href="${' '.repeat(5000)}javascript:RUN">x</a>`,
  '<a href="data:text/html,<script>RUN</script>">x</a>',
  '<a href="data: text/html;base64,PHNjcmlwdD4xPC9zY3JpcHQ+">x</a>',
  '<a title="x"href="javascript:RUN">x</a>',
  '<form action="javascript:RUN"><button>x</button><input type="submit"></form>',
  '<button formaction="javascript:RUN">x</button>',
  '<img usemap="#m" src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA="><map name="m"><area href="javascript:RUN" coords="0,0,9,9"></map>',
  // Scripts, and what they hide in
  '<script>RUN</script>',
  '<scr<script>ipt>RUN</scr</script>ipt>',
  '<svg><script>RUN</script></svg>',
  '<svg onload="RUN"></svg>',
  '<svg><a xlink:href="javascript:RUN"><text y="9">x</text></a></svg>',
  '<svg><a><animate attributeName="href" values="javascript:RUN" /><text y="9">x</text></a></svg>',
  '<svg><set attributeName="onmouseover" to="RUN"/></svg>',
  '<svg><foreignObject><img src=x onerror=RUN></foreignObject></svg>',
  '<math href="javascript:RUN">x</math>',
  '<math><maction actiontype="statusline" xlink:href="javascript:RUN">x</maction></math>',
  // Frames
  '<iframe src="javascript:RUN"></iframe>',
  '<iframe srcdoc="<script>RUN</script>"></iframe>',
  '<iframe src="OUT/frame"></iframe><object data="OUT/object"></object><embed src="OUT/embed">',
  '<frameset><frame src="javascript:RUN"></frameset>',
  '<frameset><noframes id="note-root"><img src=x onerror=RUN></noframes>',
  '</div><div id="note-root"><img src=x onerror=RUN></div>',
  // Markup that turns into other markup when it is read again
  '<noscript><p title="</noscript><img src=x onerror=RUN>">',
  '<template><img src=x onerror=RUN></template>',
  '<style><p title="</style><img src=x onerror=RUN>">',
  '<p><style>&lt;/style&gt;&lt;img src=x onerror=RUN&gt;</style></p>',
  '<textarea><p title="</textarea><img src=x onerror=RUN>">',
  '<title><p title="</title><img src=x onerror=RUN>">',
  '<xmp><p title="</xmp><img src=x onerror=RUN>">',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=x onerror=RUN&gt;">',
  '<svg></p><style><a id="</style><img src=x onerror=RUN>">',
  '<form><math><mtext></form><form><mglyph><style></math><img src=x onerror=RUN>',
  '<!--><img src=x onerror=RUN>-->',
  '<!-- --!><img src=x onerror=RUN> -->',
  '<![CDATA[><img src=x onerror=RUN>]]>',
  '<p data-x="&quot;><img src=x onerror=RUN>">x</p>',
  '<table><td><a><table><td><a href="javascript:RUN">x',
  // Never closed
  '<img src=x onerror="RUN" title="',
  '<a href="javascript:RUN" <b>x',
  '<img src="x` `<script>RUN</script>"` `>',
  // Calls to others
  '<base href="OUT/"><img src="relative.png"><a href="relative">x</a>',
  '<meta http-equiv="refresh" content="0;url=OUT/refresh">',
  '<meta http-equiv=refresh content="0;url=javascript:RUN">',
  '<!-- <a title=" --><meta http-equiv="refresh" content="0;url=OUT/hidden">',
  '<!-- <a title=" --><a href="OUT/hidden">x</a>',
  '<svg><a><set attributeName="href" to="OUT/smil"/><text y="9">x</text></a></svg>',
  '<p><template shadowrootmode="open"><a href="OUT/shadow">x</a></template></p>',
  '<noscript><!-- </noscript><a href="OUT/noscript">x</a> --></noscript>',
  '<link rel="stylesheet" href="OUT/a.css"><link rel="preload" as="image" href="OUT/a.png">',
  '<link rel="preconnect" href="OUT">',
  '<link rel="dns-prefetch" href="OUT"><link rel="prefetch" href="OUT/p"><link rel="icon" href="OUT/i">',
  '<style>@import "OUT/a.css"; body { background: url(OUT/b.png) }</style><p>x</p>',
  '<p style="background: url(OUT/c.png)">x</p>',
  '<span style="color: #fff; background-image: url(OUT/d.png)">x</span>',
  '<span style="color: #fff/*;*/; color: url(OUT/e.png)">x</span>',
  '<img src="OUT/f.png"><img srcset="OUT/g.png 1x"><picture><source srcset="OUT/h.png"><img></picture>',
  '<video src="OUT/v.mp4" poster="OUT/v.png"></video><audio src="OUT/a.mp3"></audio>',
  '<svg><image href="OUT/s.png" /><use href="OUT/s.svg#x" /></svg>',
  '<input type="image" src="OUT/t.png"><table background="OUT/u.png"><td background="OUT/w.png">x',
  '<a href="OUT/link" ping="OUT/ping">x</a>',
  '<a href="OUT/top" target="_top">x</a><a href="OUT/new" target="_blank">x</a>',
  '<form action="OUT/form"><button>x</button></form>',
  '<script type="speculationrules">{"prefetch":[{"source":"list","urls":["OUT/spec"]}]}</script>',
]

/**
 * The number in the message is the entry's place in its list, so a failure names its culprit: RAN0
 * is the first image with onerror. The backticks matter, since they end neither a single-quoted
 * nor a double-quoted attribute around the script.
 */
function markup(foreign: string, all = corpus): string[] {
  return all.map((html, at) =>
    html.replaceAll('RUN', `console.log(\`RAN${at}\`)`).replaceAll('OUT', foreign),
  )
}

// The numbers of what ran, in whichever frame.
function watch(page: Page): string[] {
  // The caller gets this very array, and it goes on filling while the test runs. Watching
  // therefore has to begin before the markup is put in.
  const ran: string[] = []
  page.on('console', message => {
    // Other messages, such as the browser's own about blocked requests, don't count.
    if (message.text().startsWith('RAN')) ran.push(message.text())
  })
  // An open dialog holds up the page's scripts until it is answered.
  page.on('dialog', dialog => dialog.dismiss())
  return ran
}

/**
 * That something doesn't happen can't be polled for, so the tests give scripts and requests this
 * long before they look.
 */
const SETTLE_MS = 1500

test('the corpus is alive where nothing holds it back', async ({ documentPage }) => {
  // The counter runs on across uses of the server, so a test compares with its value at the start.
  const before = documentPage.foreignCalls()
  const page = await documentPage.open({ policy: false })
  const ran = watch(page)
  // The callback runs in the browser and can't see this module, so the markup is passed to it as
  // an argument.
  await page.evaluate(all => {
    for (const srcdoc of all) {
      const frame = document.createElement('iframe')
      document.body.append(Object.assign(frame, { srcdoc }))
    }
  }, markup(documentPage.foreign))
  // A set, because one entry may run several times: at least 21 different ones have to. These are
  // lower limits, as not each entry works in this browser or without a user's events.
  await expect.poll(() => new Set(ran).size).toBeGreaterThan(20)
  await expect.poll(() => documentPage.foreignCalls() - before).toBeGreaterThan(10)
  await page.close()
})

// Without the policy the sanitised markup has to hold on its own. With it, the two are tried
// together.
for (const policy of [false, true]) {
  test(`a page’s read-only form, ${policy ? 'in the program' : 'by itself'}`, async ({
    documentPage,
  }) => {
    const before = documentPage.foreignCalls()
    const page = await documentPage.open({ policy })
    const ran = watch(page)
    // A script or a refresh could also lead the whole page away, which the comparison of addresses
    // at the end shows.
    const address = page.url()
    // Links lead away from this page, which the program's window does not allow.
    await page.route(/foreign/, route => (policy ? route.continue() : route.abort()))
    await page.evaluate(all => {
      for (const html of all) {
        const place = document.createElement('div')
        // Scripts put in through innerHTML don't run by themselves, but event attributes and
        // script addresses work, and these are what the events below set off.
        place.innerHTML = window.forms.readOnly(html)
        document.body.append(place)
      }
      // The clicks below would follow ordinary links and end the test early. Addresses with a
      // script aren't held back, so one that survived would run and be seen.
      window.addEventListener('click', event => {
        const link = event.target instanceof Element && event.target.closest('a')
        if (link && /^http/.test(link.href)) event.preventDefault()
      })
      // The list is fixed when it is made, so elements added by a handler don't prolong the loop.
      for (const element of document.body.querySelectorAll<HTMLElement>('*')) {
        for (const type of ['mouseover', 'focus', 'click']) {
          // Sent events bubble, which also reaches handlers on the elements around the target.
          element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
        }
      }
    }, markup(documentPage.foreign))
    await page.waitForTimeout(SETTLE_MS)
    expect(ran).toEqual([])
    expect(page.url()).toBe(address)
    if (policy) expect(documentPage.foreignCalls() - before).toBe(0)
    await page.close()
  })
}

// Pictures of diagrams, which are files of their own.
const svgCorpus = [
  '<script>RUN</script><x:script xmlns:x="http://www.w3.org/1999/xhtml">RUN</x:script>',
  '<g onclick="RUN" onfocus="RUN"><a xlink:href="javascript:RUN"><text y="9">x</text></a></g>',
  '<a><animate attributeName="href" values="javascript:RUN"/><text y="9">x</text></a>',
  '<set attributeName="onmouseover" to="RUN"/>',
  '<foreignObject><img xmlns="http://www.w3.org/1999/xhtml" src="OUT/i.png" onerror="RUN"/></foreignObject>',
  '<image href="OUT/a.png"/><use href="OUT/b.svg#x"/><rect fill="url(OUT/c.svg#x)" width="9" height="9"/>',
  '<style>@import "OUT/d.css"; rect { mask: url( "OUT/e.svg#m" ) }</style><rect width="9" height="9"/>',
  '<rect style="filter: u\\72l(OUT/f.svg#f)" width="9" height="9"/>',
]

// The same files are opened twice, once with the policy written into the document and once after
// it was cut out, so that the sanitising is tested without its help.
for (const policy of [false, true]) {
  test(`pages of the offline site, ${policy ? 'as written' : 'without their policy'}`, async ({
    documentPage,
  }) => {
    const page = await documentPage.open()
    const hostile = {
      bodies: markup(documentPage.foreign),
      pictures: markup(documentPage.foreign, svgCorpus),
    }
    // The site's functions live in the page, so the files are made there and come back as plain
    // strings for the test to write to disk.
    const files = await page.evaluate(({ bodies, pictures }) => {
      const { sanitizeDiagramSvg, siteBody, siteDocumentHtml } = window.forms
      // A picture opened as a file is read as XML, where the xlink prefix is an error unless its
      // namespace is declared.
      const names = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'
      return [
        siteDocumentHtml({ title: '</title><img src=x>', body: bodies.map(siteBody).join('') }),
        ...pictures.map(each => sanitizeDiagramSvg(`<svg ${names}>${each}</svg>`) ?? ''),
      ]
    }, hostile)
    const before = documentPage.foreignCalls()
    const ran = watch(page)
    const folder = mkdtempSync(join(tmpdir(), 'zelkora-site-'))
    for (const [at, text] of files.entries()) {
      // The order of the list decides the type: 0 is the site's page, which holds the whole
      // corpus, and the numbers after it are pictures with one entry each.
      const path = join(folder, `${at}.${at === 0 ? 'html' : 'svg'}`)
      // Takes out the first meta element whose http-equiv begins with Content, which is how the
      // policy is written into the page. Text without one stays as it is.
      writeFileSync(path, policy ? text : text.replace(/<meta http-equiv="Content[^>]*>/, ''))
      // Opened from disk, as a reader of the offline site would. The listeners belong to the page
      // object, so what ran is gathered over all these files.
      await page.goto(pathToFileURL(path).href)
      await page.evaluate(() => {
        window.addEventListener('click', event => {
          const link = event.target instanceof Element && event.target.closest('a')
          if (link && /^http/.test(String(link.href))) event.preventDefault()
        })
        // A form without an address leads to the page itself.
        for (const element of document.querySelectorAll(':not(form *)')) {
          for (const type of ['mouseover', 'focus', 'click']) {
            element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
          }
        }
      })
      // Still in the folder means that neither the markup nor the clicks led anywhere else.
      expect(page.url()).toContain(folder)
    }
    await page.waitForTimeout(SETTLE_MS)
    expect(ran).toEqual([])
    expect(documentPage.foreignCalls() - before).toBe(0)
    rmSync(folder, { recursive: true })
    await page.close()
  })
}

for (const searchBridge of [false, true]) {
  test(`previews ${searchBridge ? 'with' : 'without'} the bridge`, async ({ documentPage }) => {
    const before = documentPage.foreignCalls()
    const page = await documentPage.open()
    const ran = watch(page)
    const address = page.url()
    await page.evaluate(
      ({ all, searchBridge }) => {
        for (const [at, html] of all.entries()) {
          // Both modes take the same entry, so it gets two frames with one number in gen.
          for (const mode of ['html', 'markdown'] as const) {
            const frame = document.createElement('iframe')
            // With the bridge, scripts are allowed in the frame, and the sandbox no longer stops a
            // hostile one: the prepared document has to. An empty value forbids them altogether.
            frame.setAttribute('sandbox', searchBridge ? 'allow-scripts' : '')
            frame.srcdoc = window.forms.buildPreviewSrcDoc(html, mode, {
              searchBridge,
              gen: `${at}`,
            })
            document.body.append(frame)
          }
        }
        // The same markup comes once more as an update.
        window.addEventListener('message', ({ data, source }) => {
          const ready = window.forms.parsePreviewSearchReady(data)
          // Anything that isn't a frame's report of being ready is passed over.
          if (!ready || !source) return
          // The number that comes back in gen finds the entry again: 12 fetches the thirteenth.
          const html = window.forms.buildPreviewBodyHtml(all[Number(ready.gen)] ?? '', 'html', {
            anchors: true,
          })
          const type = window.forms.PREVIEW_UPDATE_REQUEST
          const update = { type, gen: ready.gen, html: `<p>new</p>${html}`, offset: 0, length: 1 }
          // A sandboxed frame without its own origin can't be named as a target, so any origin has
          // to be accepted.
          source.postMessage(update, { targetOrigin: '*' })
        })
      },
      { all: markup(documentPage.foreign), searchBridge },
    )
    await page.waitForTimeout(SETTLE_MS)
    // The first frame is the page itself. The rest are the previews and whatever frames might have
    // come up inside them.
    for (const frame of page.frames().slice(1)) {
      await frame
        .evaluate(() => {
          for (const element of document.querySelectorAll('*')) {
            for (const type of ['mouseover', 'focus', 'click']) {
              element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
            }
          }
        })
        // A frame that was led away is gone.
        .catch(() => {})
    }
    // A second wait, because the events just sent may have started something that takes time.
    await page.waitForTimeout(SETTLE_MS)
    expect(ran).toEqual([])
    // Links aimed at the top window were clicked as well, and must not have moved the page around
    // the frames.
    expect(page.url()).toBe(address)
    expect(documentPage.foreignCalls() - before).toBe(0)
    await page.close()
  })
}
