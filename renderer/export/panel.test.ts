// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { AttachedFile } from '../../shared/channels/files'
import type { Item, ItemSummary, Project } from '../../shared/records'
import { addPage, Entries } from './markdown/page-markdown'
import { ExportPlanBuilder } from './markdown/plan'
import { layOutTree } from './markdown/tree-plan'
import { buildSiteExportPlan } from './site/site-plan'
import { taskFields } from './task-facts'

const hash = 'a'.repeat(64)
const file = (itemId: string): AttachedFile => ({
  ...{ id: `a_${itemId}`, item_id: itemId, kind: 'copy', name: 'акт.pdf', size: 1, hash },
  url: `zelkora-attachment://${itemId}/${hash}.pdf`,
})
/**
 * A card with a finished checklist entry unless the fields say otherwise: they are spread last, so
 * they can replace any default.
 */
const task = (id: string, fields: Partial<Item>) =>
  ({
    ...{ id, slug: id, type: 'task', title: id, project_id: 'дом', body: '<p>Текст</p>' },
    ...{ body_format: 'html', status: 'todo', priority: 'low', created_at: '2026-01-01' },
    checklist: [{ id: '1', text: 'Стол', done: true }],
    ...fields,
  }) as Item
/**
 * A time without a zone is read as local time, so the local hours that the first test expects hold
 * in whatever zone it runs.
 */
const at = (time: string) => new Date(`2026-03-05T${time}`).toISOString()
/**
 * Scheduled from 14:00 to 15:00 on a Thursday and repeated every second week on weekday 4, which
 * the outputs show as чт.
 */
const planned = {
  ...{ slug: 'новая-страница', on_board: true, all_day: false },
  ...{ scheduled_at: at('14:00'), scheduled_end_at: at('15:00') },
  recurrence: JSON.stringify({ freq: 'weekly', interval: 2, byWeekday: [4] }),
}
/**
 * Points to a page that is not among the items, so its content can't come along and a warning is
 * expected.
 */
const embed =
  '<div class="note-page-embed" data-page-id="смета"><div class="note-page-embed-mount"></div></div>'
const items = [
  task('план', { ...planned, body: `${embed}<p>Текст</p>` }),
  task('код', { body_format: 'text', body: 'x = 1' }),
]
const workspace = {
  items,
  projects: [{ id: 'дом', name: 'Дом' } as Project],
  foldersByProject: new Map(),
  filesByItem: new Map(items.map(({ id }) => [id, [file(id)]])),
}
const rest = { spaces: [], drawings: [], boards: {}, exportedAt: '' }

it('what an item has besides its text goes along, or is named', async () => {
  const plan = new ExportPlanBuilder()
  // The items already carry their bodies, so reading one just gives it back.
  const layout = await layOutTree({ ...workspace, multiProject: false }, async item => item)
  const entries = new Entries(layout)
  const boards = { boards: {}, spaces: [] }
  const fieldsOf = (item: ItemSummary) => taskFields(item, workspace.projects[0]!, boards)
  for (const { item, relPath, assetsRoot } of layout) {
    const attachedFiles = workspace.filesByItem.get(item.id) ?? []
    const shown = { titles: new Map([['смета', 'Смета']]), without: new Set<string>() }
    addPage(item, relPath, { entries, attachedFiles, assetsRoot, fieldsOf, ...shown }, plan)
  }
  const folder = plan.build()
  const page = folder.files.find(({ relPath }) => relPath === 'план.md')
  // The order counts: the embedded page's title, the text, the checklist, then the attached file
  // at the end.
  expect(page?.content).toMatch(/\nСмета\n\nТекст\n\n- \[x\] Стол\n\n\[акт.pdf\]\(.*акт.pdf\)\n$/)
  expect(page?.content).toMatch(
    /status: Бэклог\npriority: Низкий\ndue: 2026-03-05 14:00\ndue_end: 2026-03-05 15:00\nrepeat: "Каждые 2 недели: чт"\n/,
  )
  // The text page код loses its checklist, as the first warning below says, but not its attached
  // file.
  expect(folder.attachments.map(({ itemId }) => itemId).sort()).toEqual(['код', 'план'])
  expect(folder.warnings).toEqual([
    'код: Чек-лист не выгружен: в файле только текст',
    'план: Часть встроенных страниц не выгружена',
  ])

  const site = await buildSiteExportPlan({ ...workspace, ...rest })
  const planOnSite = site.files.find(({ relPath }) => relPath.endsWith('/план.html'))
  expect(planOnSite?.content).toContain('срок 05.03.2026, 14:00–15:00 · Каждые 2 недели: чт')
  // The pages of the two items come first among the site's files. The s flag lets the pattern run
  // across line breaks between the checklist and the file link.
  for (const { content } of site.files.slice(0, 2)) {
    expect(content).toMatch(/<span>Стол<\/span>.*<a href="[^"]*">акт.pdf<\/a>/s)
  }
})

it('a picture goes along whose first page is deleted, and none of a locked page', async () => {
  const picture = (owner: string) =>
    `<figure class="note-img-figure"><img src="zelkora-attachment://${owner}/${hash}.png" data-attachment-id="${hash}"></figure>`
  // One picture belongs to an item that isn't there, the other to the locked page below. Only the
  // first may end up among the attachments.
  const copy = task('копия', { body: picture('gone') + picture('тайна') })
  const pages = [copy, task('тайна', { locked: true })]
  const { attachments } = await buildSiteExportPlan({ ...workspace, ...rest, items: pages })
  expect(attachments.map(({ itemId }) => itemId)).toEqual(['gone'])
})

it('the contents of a page lead to its headings and its title on the site', async () => {
  const body = '<p><a href="#итоги">Итоги</a></p><h2>Итоги</h2>'
  // Three ways to reach the same words: a heading in HTML, a heading in Markdown, and a page
  // without such a heading, where the link has to lead to the title.
  const pages = [
    task('отчёт', { body }),
    task('записи', {
      body_format: 'text',
      language: 'markdown',
      body: '[Итоги](#итоги)\n\n## Итоги',
    }),
    // The title of this one was its first heading elsewhere.
    task('год', { title: 'Итоги', body: '<p><a href="#итоги">Наверх</a></p>' }),
  ]
  const { files } = await buildSiteExportPlan({ ...workspace, ...rest, items: pages })
  for (const { content } of files.slice(0, 3)) {
    const page = new DOMParser().parseFromString(content, 'text/html')
    const link = page.querySelector('article a')?.getAttribute('href') ?? ''
    // Drops the # and undoes the percent-encoding, because an id is looked up as plain text. The
    // id sits on an element inside the heading, hence the step to its parent.
    expect(page.getElementById(decodeURIComponent(link.slice(1)))?.parentElement?.textContent).toBe(
      'Итоги',
    )
  }
})

it('each project keeps its folder when it gets another name', async () => {
  // Two projects with the same name but different ids: the folders must come from the ids, or both
  // would share one.
  const projects = [...workspace.projects, { id: 'дача', name: 'Дом' } as Project]
  const all = [...items, task('сад', { project_id: 'дача' })]
  const entries = await layOutTree(
    { ...workspace, projects, items: all, multiProject: true },
    async item => item,
  )
  const paths = entries.map(({ relPath }) => relPath)
  expect(paths.toSorted()).toEqual(['дача/сад.md', 'дом/код.txt', 'дом/план.md'])
})

it('a page keeps the name of its file when a new one has its title', async () => {
  // Given newest first, with one title for both. The older page must still get Сад.md and the
  // newer one the numbered name.
  const all = ['2026-03-01', '2026-01-01'].map(created_at =>
    task(created_at, { title: 'Сад', created_at }),
  )
  const entries = await layOutTree(
    { ...workspace, items: all, multiProject: false },
    async item => item,
  )
  expect(entries.map(({ item, relPath }) => [item.id, relPath])).toEqual([
    ['2026-01-01', 'Сад.md'],
    ['2026-03-01', 'Сад-2.md'],
  ])
})
