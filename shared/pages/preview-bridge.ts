import {
  PREVIEW_HOTKEY,
  PREVIEW_INPUT,
  PREVIEW_INTERACT,
  PREVIEW_PLACE,
  PREVIEW_SCROLL_REQUEST,
  PREVIEW_SEARCH_CAP,
  PREVIEW_SEARCH_KEY,
  PREVIEW_SEARCH_READY,
  PREVIEW_SEARCH_REQUEST,
  PREVIEW_SEARCH_RESULT,
  PREVIEW_SPY_REQUEST,
  PREVIEW_UPDATE_REQUEST,
  PREVIEW_VIEW_REPORT,
  USER_INPUT,
} from './preview-messages'

// The script inside a preview's frame. It is kept as text because a content policy lets
// it run by the digest of exactly this text: a bundler would write another one. Blocks
// are found by `data-src`, the place in the source where each begins.
//
// The previewed markup shares the document with it. An element can take the place of the
// document's own members ("<img name=body>"), so nothing but its root is asked.
export const PREVIEW_BRIDGE_JS = String.raw`(() => {
'use strict'
const root = document.documentElement
const walkTexts = document.createTreeWalker.bind(document)
const gen = root.getAttribute('data-gen') || ''
let lastSearch = null

function getBody() {
  return root.querySelector('body')
}

function post(type, fields) {
  if (window.parent !== window) window.parent.postMessage({ type, gen, ...fields }, '*')
}

const requests = {
  '${PREVIEW_SEARCH_REQUEST}'(request) {
    if (typeof request.query !== 'string') return
    lastSearch = request
    search(request)
  },
  '${PREVIEW_SCROLL_REQUEST}': scrollToSource,
  '${PREVIEW_SPY_REQUEST}'(request) {
    spy(Boolean(request.enabled), Number.isFinite(request.margin) ? request.margin : 0)
  },
  '${PREVIEW_UPDATE_REQUEST}'(request) {
    if (typeof request.html === 'string') update(request)
  },
  '${PREVIEW_PLACE}'({ top }) {
    if (Number.isFinite(top)) window.scrollTo({ top, behavior: 'instant' })
  },
}

window.addEventListener('message', event => {
  const request = event.data
  if (event.source !== window.parent || !request || String(request.gen) !== gen) return
  if (Object.hasOwn(requests, request.type)) requests[request.type](request)
})

// ---- Blocks and their places in the source

function readAnchors() {
  const anchors = []
  for (const element of root.querySelectorAll('[data-src]')) {
    const offset = Number.parseInt(element.getAttribute('data-src'), 10)
    if (!Number.isNaN(offset)) anchors.push({ element, offset })
  }
  return anchors
}

function anchorsAround(offset) {
  let before = null
  let after = null
  for (const anchor of readAnchors()) {
    if (anchor.offset > offset) {
      if (!after || anchor.offset < after.offset) after = anchor
    } else if (!before || anchor.offset >= before.offset) before = anchor
  }
  return { before, after }
}

// ---- Search

function search(request) {
  const body = getBody()
  if (!body) return
  const highlights = window.CSS && CSS.highlights
  if (highlights) {
    highlights.delete('preview-search')
    highlights.delete('preview-search-active')
  }
  root.removeAttribute('data-search-count')
  root.removeAttribute('data-search-active')
  const seq = typeof request.seq === 'number' ? request.seq : -1
  if (request.query.trim() === '') {
    post('${PREVIEW_SEARCH_RESULT}', { seq, count: 0, capped: false, activeIndex: -1 })
    return
  }

  const { matches, capped } = findMatches(body, request)
  const { activeIndex, block } = chooseActive(matches, request.active)
  const active = matches[activeIndex]
  if (highlights && matches.length > 0) {
    highlights.set('preview-search', new Highlight(...matches))
    if (active) highlights.set('preview-search-active', new Highlight(active))
  }
  const target = active || block
  if (request.scroll && target) {
    const { top, height } = target.getBoundingClientRect()
    window.scrollBy({ top: top - window.innerHeight / 2 + height / 2, behavior: 'instant' })
  }
  root.setAttribute('data-search-count', matches.length)
  root.setAttribute('data-search-active', active ? activeIndex : '')
  post('${PREVIEW_SEARCH_RESULT}', { seq, count: matches.length, capped, activeIndex })
}

function findMatches(body, { query, caseSensitive, regexp, wholeWord }) {
  const matches = []
  const placesIn = regexp ? patternFinder(query, caseSensitive) : textFinder(query, caseSensitive)
  const texts = walkTexts(body, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const text = node.data
    if (!text || !node.parentElement || node.parentElement.closest('script, style')) continue
    for (const [start, end] of placesIn(text)) {
      if (wholeWord && isInsideWord(text, start, end)) continue
      const range = new Range()
      range.setStart(node, start)
      range.setEnd(node, end)
      matches.push(range)
      if (matches.length === ${PREVIEW_SEARCH_CAP}) return { matches, capped: true }
    }
  }
  return { matches, capped: false }
}

function patternFinder(query, caseSensitive) {
  let pattern
  try {
    pattern = new RegExp(query, caseSensitive ? 'g' : 'gi')
  } catch {
    return () => []
  }
  return function* (text) {
    pattern.lastIndex = 0
    for (let found = pattern.exec(text); found; found = pattern.exec(text)) {
      if (found[0] === '') pattern.lastIndex++
      else yield [found.index, pattern.lastIndex]
    }
  }
}

function textFinder(query, caseSensitive) {
  const fold = caseSensitive ? text => text : lowerCase
  const wanted = fold(query)
  return function* (text) {
    const folded = fold(text)
    for (let at = folded.indexOf(wanted); at >= 0; at = folded.indexOf(wanted, at + wanted.length)) {
      yield [at, at + wanted.length]
    }
  }
}

// Keeps every character at its place: some become two in lower case.
function lowerCase(text) {
  const lower = text.toLowerCase()
  if (lower.length === text.length) return lower
  return Array.from(text, char => {
    const own = char.toLowerCase()
    return own.length === char.length ? own : char
  }).join('')
}

function isInsideWord(text, start, end) {
  // A letter may take two places.
  const before = text.slice(Math.max(0, start - 2), start)
  return /[\p{L}\p{N}_]$/u.test(before) || /^[\p{L}\p{N}_]/u.test(text.slice(end, end + 2))
}

function chooseActive(matches, active) {
  const clamp = value => {
    const index = Number.isFinite(value) ? Math.floor(value) : 0
    return Math.min(Math.max(index, 0), matches.length - 1)
  }
  const kind = active && active.kind
  if (kind === 'index') return { activeIndex: clamp(active.index) }
  if (kind === 'ordinal') return { activeIndex: clamp(active.ordinal) }
  if (kind !== 'block') return { activeIndex: -1 }
  const { before } = anchorsAround(typeof active.offset === 'number' ? active.offset : 0)
  if (!before) return { activeIndex: clamp(active.ordinal) }
  const block = before.element
  return { activeIndex: matches.findIndex(range => block.contains(range.startContainer)), block }
}

// ---- Scrolling to a place of the source

function scrollToSource({ offset, length, margin, flash }) {
  const body = getBody()
  if (!body) return
  const wanted = typeof offset === 'number' ? offset : 0
  const { before, after } = anchorsAround(wanted)
  if (!before) return
  const { top, bottom } = before.element.getBoundingClientRect()
  const wayTo = end => Math.min(Math.max((wanted - before.offset) / (end - before.offset), 0), 1)
  let target = top
  if (after) {
    target += (after.element.getBoundingClientRect().top - top) * wayTo(after.offset)
  } else if (typeof length === 'number' && length > before.offset) {
    // The last block of the source may have become several elements.
    const last = body.lastElementChild
    target += ((last ? last.getBoundingClientRect().bottom : bottom) - top) * wayTo(length)
  }
  if (Number.isFinite(margin)) target -= margin

  const isSmooth = flash && !window.matchMedia('(prefers-reduced-motion: reduce)').matches
  window.scrollBy({ top: target, behavior: isSmooth ? 'smooth' : 'instant' })
  if (isSmooth) afterScrolling(() => pulse(before.element))
  else if (flash) pulse(before.element)
  root.setAttribute('data-scroll-anchor', before.element.getAttribute('data-src'))
}

// Nothing ends where nothing had to scroll.
function afterScrolling(then) {
  const finish = () => {
    clearTimeout(timer)
    window.removeEventListener('scrollend', finish)
    then()
  }
  const timer = setTimeout(finish, 700)
  window.addEventListener('scrollend', finish)
}

function pulse(element) {
  element.classList.remove('zelkora-anchor-flash')
  // The animation starts over only after a layout without it.
  element.getBoundingClientRect()
  element.classList.add('zelkora-anchor-flash')
  setTimeout(() => {
    element.classList.remove('zelkora-anchor-flash')
    if (element.classList.length === 0) element.removeAttribute('class')
  }, 900)
}

// Whoever puts another document here lets it begin at the same place.
let placeFrame = 0
const tellPlace = () => {
  placeFrame = 0
  post('${PREVIEW_PLACE}', { top: window.scrollY })
}
window.addEventListener(
  'scroll',
  () => {
    placeFrame ||= requestAnimationFrame(tellPlace)
  },
  { passive: true },
)

// ---- Telling which part of the source is at the top of the view

let isSpying = false
let spyMargin = 0
let spyAnchors = null
let lastReport = null
let frame = 0
let sizeObserver = null

function spy(enabled, margin) {
  spyMargin = margin
  if (enabled !== isSpying) {
    isSpying = enabled
    if (enabled) {
      window.addEventListener('scroll', scheduleReport, { passive: true })
      window.addEventListener('resize', forgetAnchors)
      const body = getBody()
      if (window.ResizeObserver && body) {
        sizeObserver = new ResizeObserver(forgetAnchors)
        sizeObserver.observe(body)
      }
    } else {
      window.removeEventListener('scroll', scheduleReport)
      window.removeEventListener('resize', forgetAnchors)
      if (sizeObserver) sizeObserver.disconnect()
      sizeObserver = null
      cancelAnimationFrame(frame)
      frame = 0
    }
  }
  lastReport = null
  forgetAnchors()
}

function forgetAnchors() {
  spyAnchors = null
  scheduleReport()
}

function scheduleReport() {
  if (isSpying && !frame) frame = requestAnimationFrame(report)
}

function report() {
  frame = 0
  if (!getBody()) return
  const { scrollY, innerHeight } = window
  // Measured once: on a long page it takes longer than a frame.
  spyAnchors ||= readAnchors().map(({ element, offset }) => ({
    offset,
    top: element.getBoundingClientRect().top + scrollY,
  }))
  let offset = 0
  for (const anchor of spyAnchors) {
    if (anchor.top > scrollY + spyMargin) break
    offset = anchor.offset
  }
  const height = root.scrollHeight
  const atEnd = height > innerHeight + 2 && scrollY + innerHeight >= height - 2
  const key = offset + ':' + (atEnd ? 1 : 0)
  if (key === lastReport) return
  lastReport = key
  post('${PREVIEW_VIEW_REPORT}', { offset, atEnd })
}

// ---- New text

// Blocks that stayed the same keep their elements: pictures in them are not read again.
function update({ html, offset, length }) {
  const body = getBody()
  if (!body) return
  const fresh = body.cloneNode(false)
  fresh.innerHTML = html
  const old = [...body.childNodes]
  const next = [...fresh.childNodes]
  const shorter = Math.min(old.length, next.length)
  let front = 0
  while (front < shorter && takesPlace(old[front], next[front])) front++
  let back = 0
  while (front + back < shorter && takesPlace(old.at(-1 - back), next.at(-1 - back))) back++
  const following = old[old.length - back] || null
  for (const node of old.slice(front, old.length - back).reverse()) node.remove()
  for (const node of next.slice(front, next.length - back)) body.insertBefore(node, following)

  if (lastSearch && lastSearch.query !== '') search({ ...lastSearch, scroll: false })
  if (typeof offset === 'number') scrollToSource({ offset, length })
  forgetAnchors()
}

// Whether the old node shows what the new one would. It then stands at the new place in
// the source; a node that differs is about to go, whatever its place says.
function takesPlace(old, fresh) {
  if (old.nodeType === Node.ELEMENT_NODE && fresh.nodeType === Node.ELEMENT_NODE) {
    const place = fresh.getAttribute('data-src')
    if (place === null) old.removeAttribute('data-src')
    else old.setAttribute('data-src', place)
  }
  return old.isEqualNode(fresh)
}

// ---- Keys and presses, which the page around does not see

window.addEventListener('keydown', event => {
  const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey
  if (isCommand && !event.shiftKey && event.code === 'KeyF') {
    event.preventDefault()
    post('${PREVIEW_SEARCH_KEY}', { key: 'find' })
  } else if (isCommand && event.shiftKey && event.code === 'KeyO') {
    event.preventDefault()
    post('${PREVIEW_SEARCH_KEY}', { key: 'outline' })
  } else if (event.key === 'Escape') {
    post('${PREVIEW_SEARCH_KEY}', { key: 'escape' })
  } else if (isHotkey(event)) {
    // The browser would close the window, open another one, print or go back.
    event.preventDefault()
    const { key, code, ctrlKey, metaKey, shiftKey, altKey } = event
    post('${PREVIEW_HOTKEY}', { key, code, ctrlKey, metaKey, shiftKey, altKey })
  }
})

// Selecting, copying and scrolling are done here.
function isHotkey({ key, code, ctrlKey, metaKey, altKey }) {
  if (key === 'F1' || (altKey && /^Arrow(?:Left|Right)$/.test(code))) return true
  return (ctrlKey || metaKey) && /^(?:Key[^AC]|Digit[1-9]|Tab|Backslash)$/.test(code)
}
window.addEventListener(
  'pointerdown',
  () => post('${PREVIEW_INTERACT}', { kind: 'pointerdown' }),
  true,
)
// Whoever has selected nothing and pressed no field wants nothing more here. The browser takes
// back what was selected before only after the click.
window.addEventListener('click', () => {
  setTimeout(() => {
    const isLeft = window.getSelection().isCollapsed && !root.querySelector(':focus')
    if (isLeft) post('${PREVIEW_INTERACT}', { kind: 'mouseup' })
  })
})

// Markup alone can't bring these about, so it can't keep a store from locking itself.
let inputToldAt = -Infinity
function tellInput({ isTrusted }) {
  if (!isTrusted || performance.now() - inputToldAt < 10_000) return
  inputToldAt = performance.now()
  post('${PREVIEW_INPUT}')
}
for (const name of ${JSON.stringify(USER_INPUT)}) {
  window.addEventListener(name, tellInput, { capture: true, passive: true })
}

const announce = () => post('${PREVIEW_SEARCH_READY}')
if (document.readyState === 'loading') window.addEventListener('DOMContentLoaded', announce)
else announce()
})()
`

// By this digest content policies know the script, and let it run. Whoever changes that gets the new one
// from the test beside this.
export const PREVIEW_BRIDGE_DIGEST = 'sha256-owTGwez8gDaDDiV3lvJe8f57vRzQS5vWahMBRwAG0lc='
