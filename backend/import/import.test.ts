import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ImportReport, ImportScan } from '../../shared/channels/import'
import type { Item } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'
import { enex, enexFile, enexNote, md5, PNG, writeZip } from './fixtures'

let app: TestBackend
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-import-'))
  app = startTestBackend()
})
afterEach(() => {
  app.close()
  rmSync(folder, { recursive: true, force: true })
})

function write(files: Record<string, string | Uint8Array>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), content)
  }
}

function scan(path = folder): Promise<ImportScan> {
  const token = app.backend.request(
    'files:grant-read-path',
    { path },
    { id: 'x', page: 'main' },
    true,
  )
  return Promise.resolve(app.invoke('import:scan', { token: token as string }))
}

async function bringIn(path = folder): Promise<ImportReport> {
  const { runToken } = await scan(path)
  return app.invoke('import:run', { runToken, projectName: 'Заметки' })
}

function pages(projectId: string): Map<string, Item> {
  const items = app.invoke('items:list', { projectId })
  return new Map(items.map(({ id, title }) => [title, app.invoke('items:get', { id }) as Item]))
}

it('dumps', async () => {
  const pdf = Buffer.from('%PDF-1.4 '.repeat(20))
  const path = join(folder, 'Дом.enex')
  writeFileSync(
    path,
    enex(
      enexNote(
        'Покупки &amp; планы',
        `<div><en-todo checked="true"/>Молоко</div><div><en-todo/>Хлеб <b>ржаной</b></div><div><br/></div><ul style="--en-todo:true;"><li style="--en-checked:true;"><div>Новый формат</div></li><li style="--en-checked:false;"><div>Ещё</div></li></ul><div><span style="color:rgb(0, 0, 0);">Чёрный</span> <a href="evernote:///view/1/s1/aa/bb/">Ремонт</a></div><en-media hash="${md5(PNG)}" type="image/png"/><div>Файл: <en-media hash="${md5(pdf)}" type="application/pdf"/></div><en-crypt hint="кот">xyz</en-crypt><div style="-en-codeblock:true;"><div>let a = 1</div><div>let b</div></div><div style="--en-task-group:true; --en-id:g1;"></div><script>alert(1)</script>`,
        enexFile('план.png', 'image/png', PNG) +
          enexFile('смета.pdf', 'application/pdf', pdf) +
          '<task><title>Позвонить</title><taskStatus>completed</taskStatus><inNote>true</inNote><sortWeight>B</sortWeight><taskGroupNoteLevelID>g1</taskGroupNoteLevelID></task>',
      ),
      enexNote('Ремонт', '<div>Стены</div><table><tr><td>1</td><td>2</td></tr></table>'),
      enexNote('Ремонт', 'старый <en-todo/>раз<br/><en-todo checked="true"/>два<br clear="none"/>'),
    ),
  )
  console.log(await scan(path))
  const report = await bringIn(path)
  console.log(report)
  for (const [title, item] of pages(report.projectId))
    console.log(title, item.created_at, item.updated_at, item.labels, item.body)

  const id = (n: number) => String(n).padStart(32, 'a0b1')
  const zip = join(folder, 'Export-1.zip')
  const inner = join(folder, 'inner.zip')
  await writeZip(inner, {
    [`Дом ${id(1)}.md`]: `# Дом\n\n[Кухня](%D0%94%D0%BE%D0%BC%20${id(1)}/%D0%9A%D1%83%D1%85%D0%BD%D1%8F%20${id(2)}.md)\n\n[Задачи](%D0%94%D0%BE%D0%BC%20${id(1)}/%D0%97%D0%B0%D0%B4%D0%B0%D1%87%D0%B8%20${id(3)}.csv)\n\n<aside>\n💡 Важно\n\n</aside>\n`,
    [`Дом ${id(1)}/Кухня ${id(2)}.md`]: '# Кухня: план\n\n![image.png](image.png)\n\n- [ ] плита\n',
    [`Дом ${id(1)}/image.png`]: PNG,
    [`Дом ${id(1)}/Задачи ${id(3)}.csv`]: 'Name,Tags\nПлитка,дом',
    [`Дом ${id(1)}/Задачи ${id(3)}_all.csv`]: 'Name,Tags\nПлитка,дом',
    [`Дом ${id(1)}/Задачи/Плитка ${id(4)}.md`]:
      '# Плитка\n\nCreated: January 5, 2024 10:00 AM\nTags: дом, срочно\nСтатус: Готово\n\nТекст строки\n',
  })
  await writeZip(zip, { 'Export-x-Part-1.zip': readFileSync(inner) })
  console.log(JSON.stringify(await scan(zip), null, 1))
  const second = await bringIn(zip)
  console.log(second)
  for (const [title, item] of pages(second.projectId))
    console.log(title, item.created_at, item.labels, item.body)

  const eml = join(folder, 'письмо.eml')
  writeFileSync(
    eml,
    [
      'From: =?UTF-8?B?0JDQvdC90LA=?= <anna@example.org>',
      'To: ivan@example.org, "Пётр" <p@example.org>',
      'Subject: =?UTF-8?Q?=D0=A1=D0=BC=D0=B5=D1=82=D0=B0?=',
      'Date: Mon, 05 Feb 2024 10:30:00 +0300',
      'MIME-Version: 1.0',
      'Content-Type: multipart/mixed; boundary="m"',
      '',
      '--m',
      'Content-Type: multipart/related; boundary="r"',
      '',
      '--r',
      'Content-Type: text/html; charset=utf-8',
      '',
      '<html><head><style>p{}</style></head><body><table><tr><td><p style="color:#000">Привет <a href="javascript:alert(1)">x</a> <a href="https://example.org">сайт</a></p><img src="cid:pic1"><img src="https://tracker.example/x.png" data-attachment-id="1"></td></tr></table><script>alert(1)</script></body></html>',
      '--r',
      'Content-Type: image/png; name="a.png"',
      'Content-ID: <pic1>',
      'Content-Transfer-Encoding: base64',
      '',
      PNG.toString('base64'),
      '--r--',
      '--m',
      'Content-Type: application/pdf; name="smeta.pdf"',
      'Content-Disposition: attachment; filename="smeta.pdf"',
      'Content-Transfer-Encoding: base64',
      '',
      pdf.toString('base64'),
      '--m--',
      '',
    ].join('\r\n'),
  )
  const third = await bringIn(eml)
  console.log(third)
  for (const [title, item] of pages(third.projectId))
    console.log(title, item.created_at, item.labels, item.body)
})
