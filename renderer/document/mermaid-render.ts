import type { Mermaid } from 'mermaid'
import { type ResolvedTheme, translateCached } from '../ui'

export type MermaidRenderResult = { ok: true; svg: string } | { ok: false; error: string }
type MermaidTheme = 'neutral' | 'dark'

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
let configuredTheme: MermaidTheme | null = null
let renderCount = 0
// One after another: the renderer has a single configuration, read while it draws.
let lastRender: Promise<unknown> = Promise.resolve()

function mermaidThemeForResolved(resolved: ResolvedTheme): MermaidTheme {
  return resolved === 'light' ? 'neutral' : 'dark'
}

async function ensureMermaidTheme(resolved: ResolvedTheme): Promise<Mermaid> {
  const mermaid = await loadMermaid()
  const theme = mermaidThemeForResolved(resolved)
  if (theme !== configuredTheme) {
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: 'strict',
      theme,
      fontFamily: uiFont(),
      // Otherwise each faulty source leaves a picture of its own in the page.
      suppressErrorRendering: true,
    })
    configuredTheme = theme
  }
  return mermaid
}

export function renderMermaidSvg(
  source: string,
  resolved: ResolvedTheme,
  id?: string,
): Promise<MermaidRenderResult> {
  const text = source.trim()
  if (text === '')
    return Promise.resolve({ ok: false, error: translateCached('mermaidView.empty') })
  const renderId = id ?? `mermaid-${++renderCount}`
  const render = lastRender.then(() => draw(text, resolved, renderId))
  lastRender = render
  return render
}

async function draw(
  text: string,
  resolved: ResolvedTheme,
  id: string,
): Promise<MermaidRenderResult> {
  const workbench = createWorkbench()
  try {
    const mermaid = await ensureMermaidTheme(resolved)
    // Boxes take their size from the texts: measured in another font, these would not fit.
    await document.fonts.load(`16px ${uiFont()}`, text)
    const { svg } = await mermaid.render(id, text, workbench)
    return { ok: true, svg }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  } finally {
    workbench.remove()
  }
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
