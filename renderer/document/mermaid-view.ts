import './mermaid-view.css'
import type { MessageKey } from '../../shared/messages'
import { setDomTip, subscribeLocale, translateCached } from '../ui'
import {
  clampScale,
  isSameScale,
  layoutDiagram,
  MERMAID_VIEW_MAX_SCALE,
  MERMAID_VIEW_PADDING,
  MERMAID_VIEW_ZOOM_FACTOR,
  type MermaidLayout,
  type MermaidViewMode,
  minScale,
  naturalSizeFromViewBox,
  type Size,
} from './mermaid-layout'

// A drawn diagram with zoom and panning, inside an element that the caller owns.

const MERMAID_VIEW_CLASS = 'mermaid-view'
const MERMAID_VIEW_SCROLL_CLASS = 'mermaid-view-scroll'
const MERMAID_VIEW_ZOOM_CLASS = 'mermaid-view-zoom'

// `svgMarkup` as `renderMermaidSvg` gives it.
export function renderMermaidView(
  host: HTMLElement,
  svgMarkup: string,
  { mode = 'fill' }: { mode?: MermaidViewMode } = {},
): void {
  if (views.get(host)?.mode !== mode) destroyMermaidView(host)
  const view = views.get(host) ?? new MermaidView(host, mode)
  views.set(host, view)
  view.show(svgMarkup)
}

export function destroyMermaidView(host: HTMLElement): void {
  views.get(host)?.destroy()
  views.delete(host)
}

const views = new WeakMap<HTMLElement, MermaidView>()

interface Pan {
  pointerId: number
  x: number
  y: number
  scrollLeft: number
  scrollTop: number
}

class MermaidView {
  private readonly scroll = document.createElement('div')
  private readonly controls = document.createElement('div')
  private readonly zoomOut = this.addButton(() => this.step(-1))
  private readonly percent = this.addButton(() => this.setScale(1))
  private readonly zoomIn = this.addButton(() => this.step(1))
  private readonly fit = this.addButton(() => this.showWhole())
  private readonly listeners = new AbortController()
  private readonly sizes = new ResizeObserver(() => this.arrange())
  private readonly stopRelabelling: () => void

  private svg: SVGSVGElement | null = null
  private natural: Size | null = null
  private layout: MermaidLayout | null = null
  // What the user chose; null while the diagram follows its frame.
  private zoom: number | null = null
  private pan: Pan | null = null

  constructor(
    private readonly host: HTMLElement,
    readonly mode: MermaidViewMode,
  ) {
    this.scroll.className = MERMAID_VIEW_SCROLL_CLASS
    this.controls.className = MERMAID_VIEW_ZOOM_CLASS
    this.zoomOut.append(icon(MAGNIFIER, 'M8 11h6'))
    this.zoomIn.append(icon(MAGNIFIER, 'M8 11h6M11 8v6'))
    this.fit.append(icon(CORNERS))
    this.percent.classList.add('mermaid-view-zoom-percent')
    this.percent.setAttribute('aria-live', 'polite')
    host.classList.add(MERMAID_VIEW_CLASS)
    host.append(this.scroll, this.controls)

    this.relabel()
    this.stopRelabelling = subscribeLocale(() => this.relabel())
    this.sizes.observe(host)
    const { signal } = this.listeners
    host.addEventListener('wheel', event => this.onWheel(event), { signal, passive: false })
    host.addEventListener('pointerdown', event => this.startPan(event), { signal })
    host.addEventListener('pointermove', event => this.movePan(event), { signal })
    for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
      host.addEventListener(end, event => this.endPan(event), { signal })
    }
  }

  show(svgMarkup: string): void {
    // Read in an inert document, where nothing of it loads before it is in its place.
    const drawing = new DOMParser().parseFromString(svgMarkup, 'text/html')
    this.scroll.replaceChildren(...drawing.body.childNodes)
    this.svg = this.scroll.querySelector('svg')
    this.natural = naturalSizeFromViewBox(this.svg?.getAttribute('viewBox'))
    this.follow()
  }

  destroy(): void {
    this.stopRelabelling()
    this.sizes.disconnect()
    this.listeners.abort()
    this.scroll.remove()
    this.controls.remove()
    this.host.classList.remove(MERMAID_VIEW_CLASS)
    this.host.style.removeProperty('height')
  }

  private follow(): void {
    this.zoom = null
    this.arrange()
  }

  private showWhole(): void {
    this.follow()
    if (this.layout) this.setScale(this.layout.fit)
  }

  private step(direction: 1 | -1, pointer?: MouseEvent): void {
    if (this.layout) {
      this.setScale(this.layout.scale * MERMAID_VIEW_ZOOM_FACTOR ** direction, pointer)
    }
  }

  // What lies under the pointer stays there.
  private setScale(wanted: number, pointer?: MouseEvent): void {
    if (!this.layout) return
    const { fit, scale: before } = this.layout
    const next = clampScale(wanted, fit)
    if (isSameScale(next, before)) return
    const { scroll } = this
    const hadOverflow = this.isPannable()
    const { left, top } = scroll.getBoundingClientRect()
    const { scrollLeft, scrollTop } = scroll
    this.zoom = next
    this.arrange()
    if (!hadOverflow || !pointer) return
    const keep = (offset: number, place: number) =>
      (offset + place - MERMAID_VIEW_PADDING) * (next / before) + MERMAID_VIEW_PADDING - place
    scroll.scrollLeft = keep(scrollLeft, pointer.clientX - left)
    scroll.scrollTop = keep(scrollTop, pointer.clientY - top)
  }

  private arrange(): void {
    const { host, scroll, svg, natural, mode } = this
    const frame = { width: host.clientWidth, height: host.clientHeight }
    // "none" is no number.
    const maxHeight = Number.parseFloat(getComputedStyle(host).maxHeight) || undefined
    this.layout = svg && natural && layoutDiagram(natural, frame, mode, this.zoom, maxHeight)
    if (!svg || !natural || !this.layout) {
      this.controls.hidden = true
      this.markPannable(false)
      if (mode === 'hug') host.style.removeProperty('height')
      return
    }
    const { fit, scale, bottomInset, hasControls, frameHeight } = this.layout
    scroll.style.padding = `${MERMAID_VIEW_PADDING}px`
    scroll.style.paddingBottom = `${bottomInset}px`
    svg.style.maxWidth = 'none'
    svg.style.width = `${Math.round(natural.width * scale)}px`
    svg.style.height = `${Math.round(natural.height * scale)}px`
    if (mode === 'hug') {
      const height = `${Math.round(frameHeight)}px`
      if (host.style.height !== height) host.style.height = height
    }
    this.controls.hidden = !hasControls
    this.zoomOut.disabled = isSameScale(scale, minScale(fit))
    this.zoomIn.disabled = isSameScale(scale, MERMAID_VIEW_MAX_SCALE)
    const percent = translateCached('topbar.uiZoom', { percent: Math.round(scale * 100) })
    if (this.percent.textContent !== percent) this.percent.textContent = percent
    this.markPannable(
      scroll.scrollWidth > scroll.clientWidth || scroll.scrollHeight > scroll.clientHeight,
    )
  }

  private isPannable(): boolean {
    return this.scroll.dataset.pannable === 'true'
  }

  private markPannable(isPannable: boolean): void {
    const { scroll } = this
    if (isPannable) {
      scroll.dataset.pannable = 'true'
      scroll.tabIndex = 0
    } else {
      delete scroll.dataset.pannable
      scroll.removeAttribute('tabindex')
    }
  }

  private onWheel(event: WheelEvent): void {
    if (!(event.ctrlKey || event.metaKey) || !this.layout) return
    event.preventDefault()
    this.step(event.deltaY < 0 ? 1 : -1, event)
  }

  private startPan(event: PointerEvent): void {
    const isOnControls = event.target instanceof Node && this.controls.contains(event.target)
    if (event.button !== 0 || this.pan || isOnControls || !this.isPannable()) return
    event.preventDefault()
    const { scrollLeft, scrollTop } = this.scroll
    const { pointerId, clientX, clientY } = event
    this.pan = { pointerId, x: clientX, y: clientY, scrollLeft, scrollTop }
    this.host.setPointerCapture(pointerId)
    this.scroll.dataset.panning = 'true'
  }

  private movePan({ pointerId, clientX, clientY }: PointerEvent): void {
    if (this.pan?.pointerId !== pointerId) return
    this.scroll.scrollLeft = this.pan.scrollLeft + this.pan.x - clientX
    this.scroll.scrollTop = this.pan.scrollTop + this.pan.y - clientY
  }

  private endPan({ pointerId }: PointerEvent): void {
    if (this.pan?.pointerId !== pointerId) return
    this.pan = null
    delete this.scroll.dataset.panning
    if (this.host.hasPointerCapture(pointerId)) this.host.releasePointerCapture(pointerId)
  }

  private addButton(onClick: () => void): HTMLButtonElement {
    const button = document.createElement('button')
    button.type = 'button'
    button.className = 'btn-ghost-xs mermaid-view-zoom-btn'
    button.addEventListener('click', onClick)
    this.controls.append(button)
    return button
  }

  private relabel(): void {
    const labels: readonly (readonly [HTMLButtonElement, MessageKey])[] = [
      [this.zoomOut, 'mermaidView.zoomOut'],
      [this.percent, 'mermaidView.natural'],
      [this.zoomIn, 'mermaidView.zoomIn'],
      [this.fit, 'mermaidView.fit'],
    ]
    for (const [button, key] of labels) {
      button.setAttribute('aria-label', translateCached(key))
      setDomTip(button, translateCached(key))
    }
  }
}

const MAGNIFIER = 'M18 11a7 7 0 1 1-14 0a7 7 0 0 1 14 0M16 16l4.5 4.5'
const CORNERS = 'M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5'

function icon(...paths: string[]): SVGSVGElement {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  svg.setAttribute('viewBox', '0 0 24 24')
  svg.setAttribute('aria-hidden', 'true')
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  path.setAttribute('d', paths.join(''))
  svg.append(path)
  return svg
}
