/*
 * Turns a page into the content of its export file and records in the plan what must go along with
 * it. HTML pages become a document and then Markdown, with callbacks that choose the target of
 * each link, embed and file; text pages keep their body unchanged. It runs synchronously and
 * writes nothing itself, so the caller takes the result from the plan. Links are relative to the
 * page's own path.
 */
import type { AttachedFile } from '../../../shared/channels/files'
import {
  buildMarkdownFrontmatter,
  docToMarkdown,
  type LinkTarget,
  NoteReader,
} from '../../../shared/editor'
import { panelHtml } from '../../../shared/editor/panel-html'
import { parseZelkoraItemUri } from '../../../shared/items/uri'
import type { MessageKey } from '../../../shared/messages'
import type { Item, ItemSummary } from '../../../shared/records'
import { isTextPage } from '../../../shared/records'
import { translateCached as t } from '../../ui'
import { hrefBetween, joinPath, pathStep } from '../file-names'
import { bodyOf } from '../stored-items'
import type { TaskFields } from '../task-facts'
import type { ExportPlanBuilder } from './plan'

export interface MarkdownExportEntry {
  item: ItemSummary
  relPath: string
  // The folder for what the page shows.
  assetsRoot: string
  kind: 'md' | 'text' | 'diagram'
}

// The other files of the same export: what a page links to.
export class Entries {
  private readonly byId = new Map<string, MarkdownExportEntry>()
  /**
   * Finds a page by "project/slug", for links whose id isn't among the entries.
   */
  private readonly byAddress = new Map<string, MarkdownExportEntry>()

  constructor(readonly all: readonly MarkdownExportEntry[]) {
    for (const entry of all) {
      const { id, project_id, slug } = entry.item
      this.byId.set(id, entry)
      this.byAddress.set(`${project_id}/${slug}`, entry)
    }
  }

  /**
   * The id wins; the address is tried only if the id isn't found.
   */
  find(itemId: string, href: string | null = null): MarkdownExportEntry | undefined {
    const uri = href ? parseZelkoraItemUri(href) : null
    return this.byId.get(itemId) ?? this.byAddress.get(`${uri?.projectSlug}/${uri?.itemSlug}`)
  }
}

export interface PageSurroundings {
  entries: Entries
  attachedFiles: readonly AttachedFile[]
  // The folder for what the page shows.
  assetsRoot: string
  // Of a task, what stands on its card.
  fieldsOf(item: ItemSummary): TaskFields
  // Of the pages in it that don't come along, by their ids.
  titles: ReadonlyMap<string, string>
  // Diagrams that can't be drawn.
  without: Pick<ReadonlySet<string>, 'has'>
}

export function addPage(
  item: Item | ItemSummary,
  relPath: string,
  surroundings: PageSurroundings,
  plan: ExportPlanBuilder,
): void {
  if (isTextPage(item)) addTextPage(item, relPath, surroundings, plan)
  else plan.addFile(relPath, convertHtmlPage(item, relPath, surroundings, plan))
}

/**
 * Shared by all conversions. Its document has no window, so elements made in it neither load
 * pictures nor run scripts.
 */
const reader = new NoteReader(document.implementation.createHTMLDocument(''))

// A document as Markdown. What it shows joins the plan, and its links lead there.
function convertHtmlPage(
  item: Item | ItemSummary,
  relPath: string,
  { entries, attachedFiles, assetsRoot, fieldsOf, titles, without }: PageSurroundings,
  plan: ExportPlanBuilder,
): string {
  // From "A/x.md" to "B/y.md" the link is "../B/y.md"; an item outside the export gives null.
  const targetOf = (entry: MarkdownExportEntry | undefined): LinkTarget | null =>
    entry ? { href: hrefBetween(relPath, entry.relPath), title: entry.item.title } : null

  const body = bodyOf(item)
  // Joined to the body before conversion, so that links in the panel go through the same callbacks
  // as those in the text.
  const whole = body + panelHtml(body, item.checklist, attachedFiles)
  const { markdown, warnings } = docToMarkdown(reader.htmlToDoc(whole), {
    resolveItemLink: (id, href) => targetOf(entries.find(id, href))?.href ?? null,
    // A title without a link marks a page that doesn't come along. The test is for undefined, so
    // an empty title counts as well.
    resolvePageEmbed(id) {
      const title = titles.get(id)
      return title === undefined ? targetOf(entries.find(id)) : { title }
    },
    // A diagram exported as a file of its own is linked there, and one that failed gives null. Any
    // other is planned as a picture of this page: with "Plan.assets" and the id "x" it becomes
    // "Plan.assets/diagrams/x.png". Its title isn't known here, hence the general one.
    resolveDiagramEmbed(id) {
      const own = targetOf(entries.find(id))
      if (own || without.has(id)) return own
      const picture = joinPath(assetsRoot, 'diagrams', `${pathStep(id)}.png`)
      plan.addDiagram(id, picture)
      return { href: hrefBetween(relPath, picture), title: t('diagramEmbed.fallbackTitle') }
    },
    resolveAttachment: (_id, src) => plan.attach(relPath, assetsRoot, src),
    resolveFile(id) {
      const file = attachedFiles.find(each => each.id === id)
      return file ? plan.attachFile(relPath, assetsRoot, file) : null
    },
  })
  // The plan keeps equal warnings once. With the title in front, the same problem on two
  // differently named pages is still reported for both.
  for (const warning of warnings) plan.warn(`${item.title}: ${t(warning)}`)
  const head = buildMarkdownFrontmatter({
    title: item.title,
    tags: item.labels?.map(({ name }) => name) ?? [],
    created: item.created_at,
    rest: { updated: item.updated_at, ...fieldsOf(item) },
  })
  return head + markdown
}

// A text goes as it stands. The files beside it come along, its checklist has no place there.
function addTextPage(
  item: Item | ItemSummary,
  relPath: string,
  { attachedFiles, assetsRoot }: Pick<PageSurroundings, 'attachedFiles' | 'assetsRoot'>,
  plan: ExportPlanBuilder,
): void {
  plan.addFile(relPath, bodyOf(item))
  const warn = (key: MessageKey) => plan.warn(`${item.title}: ${t(key)}`)
  for (const file of attachedFiles) {
    // The text can't be changed to link to the file, so the returned address only tells whether it
    // comes along. Several missing files give one warning.
    if (!plan.attachFile(relPath, assetsRoot, file)) warn('markdownExport.filesMissing')
  }
  if (item.checklist?.length) warn('markdownExport.checklistLeftOut')
}
