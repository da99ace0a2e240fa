import base from '../ui/styles/base.css?inline'
import fontFaces from '../ui/styles/fonts.css?inline'
import tokens from '../ui/styles/tokens.css?inline'
import pageStyles from '../workspace/ui/page.css?inline'

// How a page of the program looks, as one stylesheet for a document that can load nothing: the
// fonts are in it. It follows the theme by itself, since a frame is told the colour scheme of
// the element that it stands in.
export function loadPageLook(): Promise<string> {
  loading ??= embedFiles(fontFaces).then(fonts =>
    [
      fonts,
      tokens.replace(THEME_RULE, IN_SCHEME),
      `@layer base, components; @layer base { ${RESETS} ${base} }`,
      pageStyles,
      FRAME,
    ].join('\n'),
  )
  return loading.then(look => `${look}:root { --code-font-family: ${codeFont()}; }`)
}

let loading: Promise<string> | undefined

const THEME_RULE = /:root\[data-theme="?(light|dark)"?\]\s*(\{[^}]*\})/g
const IN_SCHEME = '@media (prefers-color-scheme: $1) { :root $2 }'

// The user can choose another one.
function codeFont(): string {
  const chosen = getComputedStyle(document.documentElement).getPropertyValue('--code-font-family')
  return chosen.replace(/[<>{};]/g, '') || 'monospace'
}

async function embedFiles(css: string): Promise<string> {
  const addresses = [...css.matchAll(/url\(["']?([^"')]+)["']?\)/g)].map(
    ([, address = '']) => address,
  )
  const files = await Promise.all(addresses.map(readAsDataUrl))
  return addresses.reduce((text, address, index) => text.replace(address, files[index] ?? ''), css)
}

// Without its font a page shows in the system's.
async function readAsDataUrl(address: string): Promise<string> {
  try {
    const file = await (await fetch(address)).blob()
    return await new Promise((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result))
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(file)
    })
  } catch (error) {
    console.error('A font is missing in the previews:', error)
    return ''
  }
}

// What the pages of the program begin with.
const RESETS = `
*, ::before, ::after { box-sizing: border-box; margin: 0; padding: 0; border: 0 solid; }
h1, h2, h3, h4, h5, h6 { font: inherit; }
:is(img, svg, video, canvas) { display: block; max-width: 100%; height: auto; }
ol, ul { list-style: none; }
hr { height: 0; border-top-width: 1px; }
`

const FRAME = `
:root {
  --desk: var(--color-editor-bg);
  color-scheme: light dark;
  background: var(--desk);
}
:root::-webkit-scrollbar { background: var(--desk); }
body {
  max-width: var(--page-sheet);
  min-height: 100vh;
  margin-inline: auto;
  padding: 24px max(24px, (min(100%, var(--page-sheet)) - var(--page-measure)) / 2) 96px;
  background: var(--color-editor-bg);
  color: var(--color-fg);
  font: var(--text-page) / var(--text-page--line-height) var(--font-ui);
  font-variant-ligatures: none;
}
@media (min-width: 51rem) {
  :root:not(:has(> [data-diagram])) { --desk: var(--color-surface); }
  body { box-shadow: -1px 0 var(--color-surface-border), 1px 0 var(--color-surface-border); }
}
body[data-diagram] { display: grid; place-items: center; max-width: none; padding: 24px; }
body[data-diagram] > svg { max-height: none; }
a { cursor: default; }
li > p + p { margin-top: var(--space-row); }
::highlight(preview-search) { background-color: var(--color-match); }
::highlight(preview-search-active) {
  background-color: var(--color-selection-tint);
  color: inherit;
  text-decoration: underline 2px var(--color-accent);
}
`
