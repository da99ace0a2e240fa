import type { Mermaid } from 'mermaid'
import { LONGEST_DRAWING_MS, MERMAID_RENDER_MAX_CHARS } from '../../shared/limits'
import { Turns } from '../../shared/turns'
import { invoke, type ResolvedTheme, translateCached } from '../ui'
import { naturalSizeFromViewBox } from './mermaid-layout'
import { svgFileText } from './svg-file-text'

export type MermaidRenderResult = { ok: true; svg: string } | { ok: false; error: string }
// A file is light, whatever the window looks like.
type MermaidLook = ResolvedTheme | 'file'

// The renderer weighs megabytes: it comes with the first diagram. A failed load is tried
// again.
function loadMermaid(): Promise<Mermaid> {
  loading ??= import('mermaid').then(
    module => module.default,
    error => {
      loading = null
      throw error
    },
  )
  return loading
}

let loading: Promise<Mermaid> | null = null
let configuredLook: MermaidLook | null = null
let renderCount = 0
// One after another: the renderer has a single configuration, read while it draws.
const renders = new Turns()

// Of one that every system has in the same widths: a file brings none of its own.
const FILE_FONT = 'Arial, "Liberation Sans", Helvetica, sans-serif'

const fontOf = (look: MermaidLook) => (look === 'file' ? FILE_FONT : uiFont())

async function ensureMermaidLook(look: MermaidLook): Promise<Mermaid> {
  const mermaid = await loadMermaid()
  if (look !== configuredLook) {
    // Few programs show HTML within a picture.
    const labels = look === 'file' ? { htmlLabels: false, flowchart: { htmlLabels: false } } : {}
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: 'strict',
      theme: look === 'dark' ? 'dark' : 'neutral',
      fontFamily: fontOf(look),
      ...(look !== 'file' && { themeVariables: ownColors(), themeCSS: LABELS_ON_GROUND }),
      // Otherwise each faulty source leaves a picture of its own in the page.
      suppressErrorRendering: true,
      ...labels,
    })
    configuredLook = look
  }
  return mermaid
}

// A label hides the arrow under it, and is not seen itself: it has the ground that it stands on.
const GROUND = 'var(--drawing-ground, var(--color-editor-bg))'
const LABELS_ON_GROUND = `
  .edgeLabel, .edgeLabel p, .edgeLabel span, .labelBkg { background-color: ${GROUND}; }
  .edgeLabel rect { fill: ${GROUND}; }
`

// Of the page around it. The renderer computes shades of them, so it takes no variables.
function ownColors(): Record<string, string> {
  const styles = getComputedStyle(document.documentElement)
  const color = (name: string) => styles.getPropertyValue(`--color-${name}`).trim()
  const [paper, box, line] = [color('editor-bg'), color('sunken'), color('border-control')]
  const [text, arrow] = [color('fg'), color('muted')]
  return {
    background: paper,
    edgeLabelBackground: paper,
    labelBackground: paper,
    mainBkg: box,
    actorBkg: box,
    nodeBorder: line,
    actorBorder: line,
    clusterBkg: paper,
    clusterBorder: color('border-strong'),
    lineColor: arrow,
    arrowheadColor: arrow,
    signalColor: arrow,
    textColor: text,
    nodeTextColor: text,
    primaryTextColor: text,
    actorTextColor: text,
    signalTextColor: text,
    labelTextColor: text,
    loopTextColor: text,
    titleColor: text,
  }
}

// Null: there is nothing to draw, or it can't be drawn.
export async function drawMermaidFile(source: string): Promise<string | null> {
  if (source.length > MERMAID_RENDER_MAX_CHARS) return null
  const drawn = await renderMermaidSvg(source, 'file')
  if (!drawn.ok) return null
  const holder = document.implementation.createHTMLDocument('').body
  holder.innerHTML = drawn.svg
  const svg = holder.querySelector('svg')
  const size = naturalSizeFromViewBox(svg?.getAttribute('viewBox'))
  if (!svg || !size) return null
  svg.setAttribute('width', String(size.width))
  svg.setAttribute('height', String(size.height))
  svg.removeAttribute('style')
  return svgFileText(svg)
}

export function renderMermaidSvg(
  source: string,
  look: MermaidLook,
  id?: string,
): Promise<MermaidRenderResult> {
  const text = source.trim()
  if (text === '')
    return Promise.resolve({ ok: false, error: translateCached('mermaidView.empty') })
  const renderId = id ?? `mermaid-${++renderCount}`
  return renders.take(() => draw(text, look, renderId))
}

async function draw(text: string, look: MermaidLook, id: string): Promise<MermaidRenderResult> {
  const workbench = createWorkbench()
  try {
    const mermaid = await ensureMermaidLook(look)
    // Boxes take their size from the texts: measured in another font, these would not fit.
    await document.fonts.load(`16px ${fontOf(look)}`, text)
    // The library's own queue would wait for a drawing that was ended.
    const { svg } = await inTime(text, () => mermaid.mermaidAPI.render(id, text, workbench))
    return { ok: true, svg }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  } finally {
    workbench.remove()
  }
}

// One would wait for them again with each look at their page.
const endless = new Set<string>()

async function inTime<Drawn>(text: string, draw: () => Promise<Drawn>): Promise<Drawn> {
  const tooLong = () => new Error(translateCached('mermaidView.tooLong'))
  if (endless.has(text)) throw tooLong()
  let pulse: ReturnType<typeof setInterval> | undefined
  limitDrawing(true)
  try {
    return await new Promise((resolve, reject) => {
      let last = performance.now()
      pulse = setInterval(() => {
        const now = performance.now()
        // What has held up the page for so long was ended, and never answers.
        if (now - last > LONGEST_DRAWING_MS) {
          endless.add(text)
          reject(tooLong())
        }
        last = now
      }, 200)
      // In a task of its own: nothing of it goes on then.
      setTimeout(() => draw().then(resolve, reject))
    })
  } finally {
    clearInterval(pulse)
    limitDrawing(false)
  }
}

function limitDrawing(isDrawing: boolean): void {
  invoke('window:limit-drawing', { isDrawing }).catch(() => {})
}

// Texts are measured in the page itself. Out of sight and with a size of its own, so that
// nothing there moves meanwhile; whatever a failure leaves behind goes with it.
function createWorkbench(): HTMLElement {
  const workbench = document.createElement('div')
  workbench.setAttribute('aria-hidden', 'true')
  workbench.style.cssText =
    'position: fixed; top: 0; left: -10000px; width: 1200px; visibility: hidden'
  document.body.append(workbench)
  return workbench
}

function uiFont(): string {
  const own = getComputedStyle(document.documentElement).getPropertyValue('--font-ui')
  return own.trim() || 'sans-serif'
}
