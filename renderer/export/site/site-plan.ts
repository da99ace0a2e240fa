/*
 * Plans the whole offline site in memory: the text of each page, the attachments to copy and the
 * diagrams still to be drawn. First all projects and items get their paths from one pool of names,
 * then the pages are written, since a page may link to one that comes later. `Site` turns an item
 * into HTML and notes on the way which files its pages need, so its list of copies is full only
 * after the last item page. Index pages come last, from the same entries.
 */
import { parseAttachmentUrl } from '../../../shared/attachments/names'
import type { ExportAttachment, ExportFile } from '../../../shared/channels/export'
import type { AttachedFile } from '../../../shared/channels/files'
import { detectCodeLanguage } from '../../../shared/code/detection'
import { titlePlaces, withHeadingIds } from '../../../shared/editor/anchors'
import { escapeAttribute, escapeText } from '../../../shared/editor/html-text'
import { withInk } from '../../../shared/editor/ink'
import { markdownToZelkoraHtml } from '../../../shared/editor/markdown/read-markdown'
import {
  drawingHtml,
  type MermaidDrawing,
  withMermaidDrawings,
} from '../../../shared/editor/mermaid-drawings'
import { panelHtml } from '../../../shared/editor/panel-html'
import { withTotals } from '../../../shared/editor/written-totals'
import { parseZelkoraItemUri } from '../../../shared/items/uri'
import type {
  Item,
  ItemSummary,
  Project,
  ProjectFolder,
  ProjectItemFolder,
} from '../../../shared/records'
import { isPage, isTextPage } from '../../../shared/records'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { readCachedLocale, translateCached as t } from '../../ui'
import { hrefBetween, joinPath, NamePool, pathStep, splitName } from '../file-names'
import { bodyOf, createBreaks, inTitleOrder, isLockedPage } from '../stored-items'
import type { Boards } from '../task-facts'
import { pageMetaLine, projectIndexBody, rootIndexBody } from './index-pages'
import { type SiteBodyResolvers, sanitizeSiteBodyHtml } from './sanitize-body'
import { heading, siteDocumentHtml, siteNavHtml } from './site-document'

/**
 * Everything is read beforehand; the plan itself fetches nothing.
 */
export interface SiteExportInput {
  projects: readonly Project[]
  spaces: readonly ProjectFolder[]
  items: readonly (Item | ItemSummary)[]
  foldersByProject: ReadonlyMap<string, readonly ProjectItemFolder[]>
  /**
   * By the id of the item. One without an entry simply has no files.
   */
  filesByItem: ReadonlyMap<string, readonly AttachedFile[]>
  /**
   * Found by their source text, not by an id.
   */
  drawings: readonly MermaidDrawing[]
  boards: Boards['boards']
  exportedAt: string
}

export interface SiteExportEntry {
  item: Item | ItemSummary
  /**
   * From the root of the site, as are all paths in the plan; `hrefBetween` makes them relative to
   * the page that links.
   */
  relPath: string
  projectFolder: string
  // Of a diagram.
  picture?: string
}

export interface SiteExportPlan {
  files: ExportFile[]
  attachments: ExportAttachment[]
  /**
   * Pictures that the caller has yet to write. The pages already point at each `relPath`, so it
   * must be used unchanged.
   */
  diagrams: { itemId: string; title: string; relPath: string }[]
  warnings: string[]
}

// The order in which names are taken decides who keeps the plain one.
export async function buildSiteExportPlan(content: SiteExportInput): Promise<SiteExportPlan> {
  const names = new NamePool()
  // Taken before anything else, so that nothing in the root can claim these two names.
  const index = names.take('', 'index', 'html')
  const readme = names.take('', 'README', 'txt')
  const projects = inProjectOrder(content.projects)
  const indexes = new Map<string, string>()
  const folders = new Map<string, string>()
  for (const { id, name } of projects) {
    const folder = names.take('projects', pathStep(name), '')
    folders.set(id, folder)
    // The index of a project is named before its items: a page titled "index" has to take another
    // name, and the links to the project stay right.
    indexes.set(id, names.take(folder, 'index', 'html'))
  }
  const entries = inTitleOrder(content.items).flatMap((item): SiteExportEntry[] => {
    const projectFolder = folders.get(item.project_id)
    // An item whose project is not exported gets no page, and links to it find no target.
    if (!projectFolder) return []
    const name = pathStep(item.title)
    const relPath = names.take(projectFolder, name, 'html')
    if (isPage(item)) return [{ item, relPath, projectFolder }]
    // A diagram takes two names: a page beside the others and a picture under `assets`. Having a
    // `picture` is what marks a diagram from here on.
    const picture = names.take(joinPath(projectFolder, 'assets'), name, 'svg')
    return [{ item, relPath, projectFolder, picture }]
  })
  // Counted from the entries, so locked pages of projects left out are not in the warning.
  const lockedCount = entries.filter(({ item }) => isLockedPage(item)).length
  const lockedPages = lockedCount > 0 ? [t('siteExport.lockedPages', { count: lockedCount })] : []

  // The same pool goes on to name the copied files, which keeps them apart from the paths already
  // taken.
  const site = new Site(entries, indexes, names, content.filesByItem, content.drawings)
  const files: ExportFile[] = []
  const pause = createBreaks()
  for (const entry of entries) {
    await pause()
    const { item, relPath } = entry
    const project = projects.find(({ id }) => id === item.project_id)
    const nav = siteNavHtml(
      hrefBetween(relPath, indexes.get(item.project_id) ?? ''),
      project?.name ?? '',
    )
    const columns = project ? { project, ...content } : null
    // Made before the title, because `titlePlaces` needs the finished text; in the page the
    // heading still comes first.
    const text = site.contentOf(entry)
    const title = heading(item.title, titlePlaces(item.title, text))
    const body = [title, pageMetaLine(item, columns), text]
    files.push({
      relPath,
      content: siteDocumentHtml({ title: item.title, nav, body: body.join('\n') }),
    })
  }
  for (const project of projects) {
    await pause()
    const relPath = indexes.get(project.id) ?? ''
    const body = projectIndexBody(
      project,
      relPath,
      entries.filter(({ item }) => item.project_id === project.id),
      content,
    )
    const nav = siteNavHtml(hrefBetween(relPath, index), project.name)
    files.push({ relPath, content: siteDocumentHtml({ title: project.name, nav, body }) })
  }
  const body = rootIndexBody(projects, indexes, content, lockedPages)
  files.push(
    { relPath: index, content: siteDocumentHtml({ title: t('siteExport.indexTitle'), body }) },
    { relPath: readme, content: t('siteExport.readme') },
  )
  // `attachments` is read only now: `contentOf` adds to it with each page, and an earlier look
  // would miss files.
  return {
    files,
    attachments: site.attachments,
    diagrams: entries.flatMap(({ item, picture }) =>
      picture ? [{ itemId: item.id, title: item.title, relPath: picture }] : [],
    ),
    warnings: lockedPages,
  }
}

function inProjectOrder(projects: readonly Project[]): Project[] {
  // A project without an order counts as 0, and equal ones go by name. Orders 2, none and 1 give
  // none, 1, 2. The list is copied first, as `sort` would change the caller's.
  const names = new Intl.Collator('ru')
  return [...projects].sort(
    (a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0) || names.compare(a.name, b.name),
  )
}

// What the pages show of each other, and what is copied along for them.
class Site {
  private readonly byId: ReadonlyMap<string, SiteExportEntry>
  private readonly byAddress: ReadonlyMap<string, SiteExportEntry>
  /**
   * Keyed by the item and the stored file name, in the order in which pages first ask for them.
   */
  private readonly copies = new Map<string, ExportAttachment>()

  constructor(
    entries: readonly SiteExportEntry[],
    private readonly indexes: ReadonlyMap<string, string>,
    private readonly names: NamePool,
    private readonly filesByItem: SiteExportInput['filesByItem'],
    private readonly drawings: SiteExportInput['drawings'],
  ) {
    this.byId = new Map(entries.map(entry => [entry.item.id, entry]))
    this.byAddress = new Map(
      entries.map(entry => [`${entry.item.project_id}/${entry.item.slug}`, entry]),
    )
  }

  get attachments(): ExportAttachment[] {
    return [...this.copies.values()]
  }

  /**
   * The inner HTML of one page. The cases are tried in turn: diagram, locked page, rich text,
   * code, Markdown. The first two return before the body is looked at.
   */
  contentOf(entry: SiteExportEntry): string {
    const { item, picture, relPath } = entry
    if (picture) {
      const address = escapeAttribute(hrefBetween(relPath, picture))
      return `<figure class="site-diagram-embed"><img src="${address}" alt="${escapeAttribute(item.title)}"></figure>`
    }
    if (isLockedPage(item)) {
      return `<p class="site-locked-note">${escapeText(t('siteExport.lockedNote'))}</p>`
    }
    const body = bodyOf(item)
    // Checklist and files go below the text, whatever kind of page it is.
    const panel = panelHtml(body, item.checklist, this.filesByItem.get(item.id))
    const targets = this.targetsFrom(entry)
    // Heading ids and drawings are put in before the sanitizer, so they and the panel pass through
    // it with the text. It also asks `targets` for addresses, which is how files get on the list
    // of copies.
    const clean = (html: string) => {
      const drawn = withMermaidDrawings(withHeadingIds(html), this.drawings)
      return withInk(sanitizeSiteBodyHtml(drawn + panel, targets))
    }
    if (!isTextPage(item)) {
      return clean(withTotals(body, readCachedLocale() ?? DEFAULT_LOCALE))
    }
    // A language that was chosen wins over one guessed from title and body.
    const language = item.language ?? detectCodeLanguage(item.title, body)
    if (language !== 'markdown') {
      // The whole body must equal the source of a drawing; one more line break and it is shown as
      // code.
      const drawing = this.drawings.find(({ source }) => source === body)
      const text = drawing ? drawingHtml(drawing) : `<pre class="code">${escapeText(body)}</pre>`
      // The text is already finished, so an empty one is passed to get the panel alone, with its
      // links resolved.
      return text + clean('')
    }
    const { html } = markdownToZelkoraHtml(body, {
      keepsItemLinks: true,
      keepsUnusedAddresses: true,
    })
    return clean(html)
  }

  /**
   * Answers what a reference in this page leads to, as an address relative to this page. Null
   * means that the site has nothing to show for it.
   */
  private targetsFrom({ item, relPath, projectFolder }: SiteExportEntry): SiteBodyResolvers {
    const hrefTo = (path: string) => hrefBetween(relPath, path)
    return {
      item: ({ itemId, href }) => {
        const uri = href ? parseZelkoraItemUri(href) : null
        // The id is tried first, the address in the link only when no exported item has that id.
        const target =
          this.byId.get(itemId ?? '') ?? this.byAddress.get(`${uri?.projectSlug}/${uri?.itemSlug}`)
        if (!target) return null
        // A locked page holds only a note, without the headings an anchor would point to, so the
        // link leads to its top.
        const anchor = uri?.anchor && !isLockedPage(target.item) ? `#${uri.anchor}` : ''
        return hrefTo(target.relPath) + anchor
      },
      project: id => {
        const index = this.indexes.get(id)
        return index ? hrefTo(index) : null
      },
      attachment: (itemId, filename) => {
        // Copies, and pages made from a template, show it by the page that it came to first, also once
        // that is deleted.
        const owner = this.byId.get(itemId)
        // The content of a locked page stays out, and its attachments with it, even when an open
        // page shows them. An owner that is not in the export does not stand in the way.
        if (owner && isLockedPage(owner.item)) return null
        return hrefTo(this.copy(itemId, filename, projectFolder))
      },
      file: id => {
        // Looked up among the files of this page only; an id from another page gives null.
        const file = this.filesByItem.get(item.id)?.find(each => each.id === id)
        // A linked file is not copied: the page can only name it.
        if (file?.kind === 'link') return { kind: 'device', name: file.name }
        const ref = file?.url ? parseAttachmentUrl(file.url) : null
        if (!file || !ref) return null
        // Found by its stored name, but saved under the name that the user sees.
        const path = this.copy(ref.itemId, ref.filename, projectFolder, file.name)
        return { kind: 'copy', href: hrefTo(path), name: file.name }
      },
      diagram: id => {
        const target = this.byId.get(id)
        if (!target?.picture) return null
        const { title } = target.item
        return { picture: hrefTo(target.picture), href: hrefTo(target.relPath), title }
      },
      page: id => {
        const target = this.byId.get(id)
        return target ? { href: hrefTo(target.relPath), title: target.item.title } : null
      },
    }
  }

  // One copy for all pages, in the project that shows it first.
  private copy(itemId: string, filename: string, projectFolder: string, name = filename): string {
    // A second request returns the first path. If project A shows a file first, pages of project B
    // link into the folder of A, and the name given then stays, even if `name` differs now.
    const key = `${itemId}/${filename}`
    let copy = this.copies.get(key)
    if (!copy) {
      const { base, extension } = splitName(pathStep(name))
      const folder = joinPath(projectFolder, 'files', pathStep(itemId))
      copy = { itemId, filename, destRelPath: this.names.take(folder, base, extension) }
      this.copies.set(key, copy)
    }
    return copy.destRelPath
  }
}
