import { type KeyboardEvent, type MouseEvent, useMemo } from 'react'
import { attachmentPath } from '../../shared/attachments/path'
import { ANCHOR_ATTR, headingNames, isNamed } from '../../shared/editor/anchors'
import { withInk } from '../../shared/editor/ink'
import { decodePercent } from '../../shared/editor/markdown/link-targets'
import { sanitizeNoteHtml } from '../../shared/editor/note-sanitizer'
import { withTotals } from '../../shared/editor/written-totals'
import { DEFAULT_LOCALE } from '../../shared/settings/record'
import { isWebLinkAnchor, openWebLink } from '../shell'
import { flashAnchorTarget, translateCached, useLocaleTag, useT } from '../ui'
import './page-preview.css'

interface PageEmbedPreviewProps {
  body: string | null
  bodyFormat: string | null
  locked: boolean
  // Shown for a page with nothing in it; null: nothing is.
  emptyLabel?: string | null
  resolveEmbedTitle?: (id: string) => string | null
  onOpenEmbed?: (id: string) => void
}

// A stored page to read. What stands in it of other pages shows by name only: two pages that show
// each other would never end.
export function PageEmbedPreview(props: PageEmbedPreviewProps) {
  const { body, bodyFormat, locked, emptyLabel, resolveEmbedTitle, onOpenEmbed } = props
  const t = useT()
  const locale = useLocaleTag()
  const canOpen = onOpenEmbed !== undefined
  const html = useMemo(
    () =>
      locked ? '' : renderPageBodyForPreview(body, bodyFormat, resolveEmbedTitle, canOpen, locale),
    [locked, body, bodyFormat, resolveEmbedTitle, canOpen, locale],
  )
  if (locked) return <div className="note-page-embed-empty">{t('pageEmbed.locked')}</div>
  if (html === '') {
    if (emptyLabel === null) return null
    return <div className="note-page-embed-empty">{emptyLabel ?? t('pageEmbed.empty')}</div>
  }

  // The window itself follows no link.
  function onClick(event: MouseEvent) {
    const target = event.target as Element
    const link = target.closest('a')
    const named = target.closest<HTMLElement>('[data-embed-open-id], [data-zelkora-item-id]')
    // What stands around the preview may bear the name of the whole page.
    const item = event.currentTarget.contains(named) ? named : null
    if (!link && !item) return
    event.preventDefault()
    event.stopPropagation()
    const id = item?.dataset.embedOpenId ?? item?.dataset.zelkoraItemId
    const href = link?.getAttribute('href') ?? ''
    if (id) onOpenEmbed?.(id)
    else if (link && isWebLinkAnchor(link)) openWebLink(href)
    else if (href.startsWith('#')) showPlace(event.currentTarget, decodePercent(href.slice(1)))
  }

  // Links do so by themselves.
  function onKeyDown({ key, target }: KeyboardEvent) {
    if (key === 'Enter' && target instanceof HTMLElement && target.dataset.embedOpenId) {
      target.click()
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what is pressed are the links in it
    <div
      className="note-doc note-page-embed-body"
      onClick={onClick}
      onKeyDown={onKeyDown}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised
      dangerouslySetInnerHTML={{ __html: html }}
    />
  )
}

// As in the page itself: a block by its own name, or a heading by its words.
function showPlace(page: Element, name: string): void {
  const all = (selector: string) => [...page.querySelectorAll<HTMLElement>(selector)]
  const nameOf = headingNames()
  const place =
    all(`[${ANCHOR_ATTR}]`).find(block => block.getAttribute(ANCHOR_ATTR) === name) ??
    all('h1, h2, h3').find(heading => isNamed(nameOf(heading.textContent), name))
  if (!place) return
  for (const section of all('[data-collapsed="true"]')) {
    if (section.contains(place)) section.dataset.collapsed = 'false'
  }
  place.scrollIntoView({ block: 'nearest' })
  flashAnchorTarget(place)
}

// Empty when there is nothing to see.
export function renderPageBodyForPreview(
  body: string | null,
  bodyFormat: string | null,
  resolveTitle?: (id: string) => string | null,
  canOpen = true,
  locale = DEFAULT_LOCALE,
): string {
  if (!body?.trim()) return ''
  const page = document.implementation.createHTMLDocument()
  const root = page.body
  const box = (tag: string, className: string, text: string) => {
    const element = page.createElement(tag)
    element.className = className
    element.textContent = text
    return element
  }
  if (bodyFormat === 'text') return box('pre', 'note-page-embed-text', body).outerHTML

  // The cleaning would have every list count from one: the number that it begins with passes as data.
  const marked = body.trim().replace(/<ol start="(?=\d{1,9}")/g, '<ol data-start="')
  root.innerHTML = withInk(withTotals(sanitizeNoteHtml(marked, new DOMParser()), locale))
  for (const list of root.querySelectorAll<HTMLOListElement>('ol[data-start]')) {
    list.start = Number(list.dataset.start)
  }
  for (const block of root.querySelectorAll<HTMLElement>('.note-code-block')) {
    const source =
      block.querySelector('.note-code-source-store')?.textContent ??
      block.dataset.source ??
      block.querySelector('code')?.textContent ??
      ''
    block.replaceWith(box('pre', 'note-page-embed-code', source))
  }
  for (const embed of root.querySelectorAll<HTMLElement>('.note-page-embed, .note-diagram-embed')) {
    const id = embed.dataset.pageId ?? embed.dataset.diagramId ?? ''
    const title = (id && resolveTitle?.(id)?.trim()) || translateCached('pageEmbed.block')
    const chip = box('div', 'note-embed-chip', `↗ ${title}`)
    if (id && canOpen) {
      chip.dataset.embedOpenId = id
      chip.dataset.tip = translateCached('pageEmbed.openItem')
      chip.role = 'link'
      chip.tabIndex = 0
    }
    embed.replaceWith(chip)
  }
  for (const picture of root.querySelectorAll('img')) {
    const path = attachmentPath(picture.getAttribute('src') ?? '')
    if (path) picture.setAttribute('src', path)
  }
  return hasVisibleContent(root) ? root.innerHTML.trim() : ''
}

// Elements that show nothing by themselves.
const INVISIBLE_WITHOUT_TEXT_TAGS = new Set(
  'p div span br h1 h2 h3 ul ol b strong i em code figcaption'.split(' '),
)

function hasVisibleContent(root: Element): boolean {
  if (root.textContent.trim() !== '') return true
  return [...root.querySelectorAll('*')].some(
    element =>
      !INVISIBLE_WITHOUT_TEXT_TAGS.has(element.localName) ||
      element.hasAttribute('style') ||
      [...element.classList].some(name => name.startsWith('note-')),
  )
}
