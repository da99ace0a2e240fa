// One tooltip bubble for a whole document. It shows the text of any element that
// carries the attribute: for elements that are no components of their own, such
// as links in a page's body or a title that is cut off.

export const DOM_TIP_ATTR = 'data-tip'
// In milliseconds, where a tooltip should come later than elsewhere.
export const DOM_TIP_DELAY_ATTR = 'data-tip-delay'

export interface ResolvedTip {
  anchor: Element
  text: string
}

// Supplies texts for other elements. Asked again with the anchor when the bubble
// is about to show.
export type TipResolver = (element: Element) => ResolvedTip | null | undefined

export function setDomTip(element: Element, text: string | null | undefined): void {
  element.removeAttribute('title')
  if (text) element.setAttribute(DOM_TIP_ATTR, text)
  else element.removeAttribute(DOM_TIP_ATTR)
}

// Answers how to take them away again.
export function installDomTips(doc: Document = document, resolve?: TipResolver): () => void {
  if (installed.has(doc)) return () => {}
  installed.add(doc)
  const view = doc.defaultView ?? window

  let anchor: Element | null = null
  let readText = () => ''
  let timer: ReturnType<typeof setTimeout> | undefined
  let bubble: HTMLElement | undefined
  // Focus that follows a press shows nothing.
  let isPointerInUse = false

  function find(target: EventTarget | null): { anchor: Element; readText: () => string } | null {
    if (!isElement(target)) return null
    const resolved = resolve?.(target)
    if (resolve && resolved) {
      const { anchor } = resolved
      return { anchor, readText: () => resolve(anchor)?.text ?? '' }
    }
    const marked = target.closest(`[${DOM_TIP_ATTR}]`)
    return marked && { anchor: marked, readText: () => marked.getAttribute(DOM_TIP_ATTR) ?? '' }
  }

  function enter(event: PointerEvent | FocusEvent) {
    if (event.type === 'focusin' && isPointerInUse) return
    // Whoever drags something over it looks for the place below.
    if ('buttons' in event && event.buttons > 0) return
    const found = find(event.target)
    if (!found || found.anchor === anchor) return
    hide()
    anchor = found.anchor
    readText = found.readText
    timer = setTimeout(show, Number(anchor.getAttribute(DOM_TIP_DELAY_ATTR)) || SHOW_DELAY_MS)
  }

  function leave(event: PointerEvent | FocusEvent) {
    if (!anchor || find(event.target)?.anchor !== anchor) return
    if (isElement(event.relatedTarget) && anchor.contains(event.relatedTarget)) return
    hide()
  }

  function show() {
    const text = readText()
    if (!anchor?.isConnected || !text) return
    anchor.removeAttribute('title')
    anchor.setAttribute('aria-describedby', BUBBLE_ID)

    bubble ??= createBubble(doc)
    bubble.textContent = text
    bubble.style.cssText = 'top: 0; left: 0; visibility: hidden'
    doc.body.append(bubble)

    const box = anchor.getBoundingClientRect()
    const { width, height } = bubble.getBoundingClientRect()
    const rightmost = view.innerWidth - width - VIEWPORT_GAP
    const left = Math.max(VIEWPORT_GAP, Math.min(box.left + (box.width - width) / 2, rightmost))
    const above = box.top - height - SIDE_OFFSET
    const top = above < VIEWPORT_GAP ? box.bottom + SIDE_OFFSET : above
    bubble.style.cssText = `top: ${top}px; left: ${left}px`
  }

  function hide() {
    clearTimeout(timer)
    anchor?.removeAttribute('aria-describedby')
    anchor = null
    bubble?.remove()
  }

  function press() {
    isPointerInUse = true
    hide()
  }

  // Whoever types doesn't read it, and what it belongs to may go with the key.
  function keyDown() {
    isPointerInUse = false
    hide()
  }

  const listeners = new AbortController()
  const { signal } = listeners
  doc.addEventListener('pointerover', enter, { signal })
  doc.addEventListener('focusin', enter, { signal })
  doc.addEventListener('pointerout', leave, { signal })
  doc.addEventListener('focusout', leave, { signal })
  doc.addEventListener('pointerdown', press, { signal, capture: true })
  doc.addEventListener('scroll', hide, { signal, capture: true, passive: true })
  doc.addEventListener('wheel', hide, { signal, passive: true })
  view.addEventListener('blur', hide, { signal })
  view.addEventListener('keydown', keyDown, { signal, capture: true })

  return () => {
    hide()
    listeners.abort()
    installed.delete(doc)
  }
}

const installed = new WeakSet<Document>()

const BUBBLE_ID = 'dom-tip-bubble'
const SHOW_DELAY_MS = 300
// Distances in pixels: from the element, and from the window's edges.
const SIDE_OFFSET = 6
const VIEWPORT_GAP = 8

function createBubble(doc: Document): HTMLElement {
  const bubble = doc.createElement('div')
  bubble.id = BUBBLE_ID
  bubble.role = 'tooltip'
  bubble.className = 'tooltip'
  return bubble
}

// Not `instanceof`: the document may belong to a frame with its own classes.
function isElement(target: EventTarget | null): target is Element {
  return target !== null && (target as Partial<Node>).nodeType === 1
}
