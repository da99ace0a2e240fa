/*
 * Builds the HTML frame of a site page and the small pieces that go into it. Titles, names, link
 * texts and addresses are escaped here, while `nav`, `body` and a heading's `suffix` are put in as
 * they come, so callers must hand over finished markup for those three.
 */
import { escapeAttribute, escapeText } from '../../../shared/editor/html-text'
import { readCachedLocale, translateCached as t } from '../../ui'
import siteStyles from './site.css?inline'

// A page of the offline site: plain HTML that runs nothing and loads nothing from elsewhere.

const SITE_CSP =
  "default-src 'none'; img-src 'self' file: data:; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'"

/**
 * An empty title gives a translated word in the tab, and a page without `nav`, as the root index,
 * starts with its article.
 */
export function siteDocumentHtml(page: { title: string; nav?: string; body: string }): string {
  return `<!doctype html>
<html lang="${readCachedLocale() ?? 'ru'}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${SITE_CSP}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeText(page.title || t('scope.item.note'))}</title>
<style>${siteStyles}</style>
</head>
<body>
${page.nav ?? ''}<article>
${page.body}
</article>
</body>
</html>
`
}

export function siteNavHtml(indexHref: string, projectName: string): string {
  const back = link(indexHref, t('siteExport.backToIndex'))
  return `<nav class="site-nav">${back} · <span>${escapeText(projectName)}</span></nav>\n`
}

export function link(href: string, text: string): string {
  return `<a href="${escapeAttribute(href)}">${escapeText(text)}</a>`
}

/**
 * Only `text` is escaped; escaping `suffix` too would show its tags as text.
 */
export function heading(text: string, suffix = ''): string {
  return `<h1>${escapeText(text)}${suffix}</h1>`
}

export function metaLine(text: string): string {
  return `<p class="site-meta">${escapeText(text)}</p>`
}
