import { cpSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const root = join(import.meta.dirname, '..')
const library = join(root, 'node_modules/@excalidraw/excalidraw/dist/prod')
const russianTexts = join(root, 'renderer/diagrams/canvas/whiteboard-texts.ru.json')

// Fits the whiteboard's library into a program that works offline: the build changes what the
// library gives no option for. It stops when a new version looks different there.
export const whiteboard: Plugin = {
  name: 'whiteboard',

  load(id) {
    // Cuts unused letters out of the fonts that go into an exported picture. It would compile
    // code, which our pages may not do; the fonts are small enough whole.
    if (id.endsWith('subset-shared.chunk.js')) return WHOLE_FONTS
    if (id.endsWith('subset-worker.chunk.js')) return 'export const WorkerUrl = undefined'
    // Makes large pictures smaller, in the page's own thread: twenty scans held up the window for
    // half a minute. The browser does it beside the page.
    if (id.endsWith('/image-blob-reduce.esm.mjs')) return SMALLER_PICTURES
    if (id.includes('/node_modules/pica/')) return 'export default () => null'
    return null
  },

  transform(code, id) {
    if (!id.startsWith(library)) return null
    if (id.includes('/locales/ru-RU-')) return withRussianTexts(code)
    if (code.includes(LINK_FIELD)) return replaceAll(code, LINK_CHANGES)
    // It names a public host beside ours for each of its fonts.
    if (!code.includes('esm.sh')) return null
    return replaceAll(code, [
      [
        /"ASSETS_FALLBACK_URL",[^;]*\/dist\/prod\/`\)/,
        `"ASSETS_FALLBACK_URL",new URL("/assets/whiteboard/",location.origin).href)`,
      ],
      // Only a stroke of this moment would be drawn to its end.
      [/(?<=last:)!!\w+\.lastCommittedPoint/, 'true'],
      // Every frame without a name has this one, in whatever language.
      [
        /"Frame"(?=:"AI Frame")/,
        `(document.documentElement.lang.startsWith("ru")?"${readRussianTexts().toolBar.frame}":"Frame")`,
      ],
      [/(?<==)typeof Worker<"u"(?=,\w+=async\(\w,\w\)=>\{let\{Commands:)/, 'false'],
    ])
  },

  writeBundle({ dir = '' }) {
    cpSync(join(library, 'fonts'), join(dir, 'assets/whiteboard/fonts'), { recursive: true })
  },
}

const LINK_FIELD = 'className:"excalidraw-hyperlinkContainer",'

const LINK_CHANGES: [RegExp, string][] = [
  // Above a shape at the edge of the canvas it would be cut off.
  [
    /(?<=excalidraw-hyperlinkContainer",style:\{top:)`(\S+?)px`,left:`(\S+?)px`/,
    '`max(8px, $1px)`,left:`max(8px, min($2px, 100% - 388px))`',
  ],
  // This key opens the search.
  [/ - \$\{[\w$]+\("CtrlOrCmd\+K"\)\}/, ''],
  [/(?<=hyperlink:\[)[\w$]+\("CtrlOrCmd\+K"\)/, ''],
]

const WHOLE_FONTS = `
export const Commands = {}
export function toBase64(font) {
  const letters = Array.from(new Uint8Array(font), byte => String.fromCharCode(byte))
  return 'data:font/woff2;base64,' + btoa(letters.join(''))
}
export const subsetToBase64 = toBase64
`

// Few at once: as the browser holds them, each takes up to a hundred megabytes.
const SMALLER_PICTURES = `
const turns = Array(4).fill(Promise.resolve())
let count = 0
export default () => ({
  toBlob(file, { max }) {
    const turn = count++ % turns.length
    const drawn = turns[turn].then(() => draw(file, max))
    turns[turn] = drawn.catch(() => {})
    return drawn
  },
})
async function draw(file, max) {
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, max / Math.max(picture.width, picture.height))
  const [width, height] = [picture.width, picture.height].map(side => Math.max(1, Math.round(side * scale)))
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, width, height)
  picture.close()
  return canvas.convertToBlob({ type: file.type, quality: 0.92 })
}
`

// The library's own translation lacks a part, and shows English in its place. A group of texts is
// one of the module's exports.
function withRussianTexts(code: string): string {
  const groups = Object.entries(readRussianTexts())
  const additions = groups.map(([group, texts]) => {
    const variable = new RegExp(`(\\w+) as ${group}\\b`).exec(code)?.[1]
    const json = JSON.stringify(texts)
    return variable ? `add(${variable}, ${json})` : `export const ${group} = ${json}`
  })
  return `${code}
${additions.join('\n')}
function add(texts, more) {
  for (const [key, text] of Object.entries(more)) {
    if (typeof text === 'string') texts[key] = text
    else add((texts[key] ??= {}), text)
  }
}`
}

function readRussianTexts() {
  return JSON.parse(readFileSync(russianTexts, 'utf8'))
}

function replaceAll(code: string, changes: readonly [place: RegExp, text: string][]) {
  let changed = code
  for (const [place, text] of changes) {
    if (!place.test(changed)) throw new Error(`The whiteboard has changed: no ${place}`)
    changed = changed.replace(place, text)
  }
  return { code: changed, map: null }
}
