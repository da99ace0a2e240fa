import { parseHtmlPayload } from '../../../shared/editor/html-payload'

// Word processors copy a list as paragraphs that say in their style which level they are
// on, each with its mark as text.

interface ListItem {
  level: number
  isOrdered: boolean
  paragraph: Element
}

const ORDERED_MARKER_RE = /^\(?(?:\d{1,3}|[a-zа-яё]|[ivxlcdm]+)[.)]$/i

// Null: no such list.
export function normalizeMsoListHtml(html: string): string | null {
  if (!/MsoListParagraph|mso-list/i.test(html)) return null
  const { body } = parseHtmlPayload(html, new DOMParser())
  const runs = collectRuns(body)
  for (const run of runs) {
    run[0]?.paragraph.before(buildList(run))
    for (const { paragraph } of run) paragraph.remove()
  }
  return runs.length > 0 ? body.innerHTML : null
}

function collectRuns(parent: Element): ListItem[][] {
  const runs: ListItem[][] = []
  let run: ListItem[] | null = null
  for (const child of [...parent.children]) {
    const item = listItemOf(child)
    if (!item) {
      run = null
      if (child.tagName === 'DIV') runs.push(...collectRuns(child))
      continue
    }
    const first = run?.[0]
    const isOtherList = first && item.level <= first.level && item.isOrdered !== first.isOrdered
    if (run && !isOtherList) run.push(item)
    else {
      run = [item]
      runs.push(run)
    }
  }
  return runs
}

function listItemOf(element: Element): ListItem | null {
  const style = element.getAttribute('style') ?? ''
  const isListParagraph =
    element.tagName === 'P' &&
    (/MsoListParagraph/i.test(element.className) || /mso-list\s*:\s*l\d/i.test(style))
  if (!isListParagraph) return null
  const sign = [...element.querySelectorAll('[style]')].find(inner =>
    /mso-list\s*:\s*ignore/i.test(inner.getAttribute('style') ?? ''),
  )
  if (!sign) return null
  const marker = (sign.textContent ?? '').replaceAll('\u00a0', ' ').trim()
  sign.remove()
  const first = element.firstChild
  if (first?.nodeType === Node.TEXT_NODE) {
    first.textContent = first.textContent?.trimStart() ?? ''
    if (!first.textContent) first.remove()
  }
  const level = Number(/mso-list[^;"']*level(\d+)/i.exec(style)?.[1] ?? 1)
  return {
    level: Math.max(1, level),
    isOrdered: ORDERED_MARKER_RE.test(marker),
    paragraph: element,
  }
}

function buildList(items: readonly ListItem[]): Element {
  const [first] = items
  const make = (tag: string) => (first?.paragraph.ownerDocument ?? document).createElement(tag)
  const root = make(first?.isOrdered ? 'ol' : 'ul')
  const open = [{ level: first?.level ?? 1, list: root }]
  for (const { level, isOrdered, paragraph } of items) {
    while (open.length > 1 && level < (open.at(-1)?.level ?? 0)) open.pop()
    const top = open.at(-1)
    if (top && level > top.level) {
      const list = make(isOrdered ? 'ol' : 'ul')
      if (!top.list.lastElementChild) top.list.append(make('li'))
      top.list.lastElementChild?.append(list)
      open.push({ level, list })
    }
    const item = make('li')
    item.append(...paragraph.childNodes)
    open.at(-1)?.list.append(item)
  }
  return root
}
