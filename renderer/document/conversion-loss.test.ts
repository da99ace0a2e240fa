// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { buildLossConfirmMessage, detectConversionLosses } from './conversion-loss'

const code = '<div class="note-code-block" data-source="а"><span>а</span></div>'
const list = (items: number) => `<ul class="note-checklist">${'<li>а</li>'.repeat(items)}</ul>`
const lost = (html: string) => {
  const report = detectConversionLosses(html)
  return report.hasLoss ? buildLossConfirmMessage(report).split('\n') : null
}
const items = (html: string) => lost(html)?.[0]?.replace(/^Будут потеряны: |\.$/g, '') ?? null

it.each([
  ['plain paragraphs', '<p>а</p><p><br></p><p>б</p>', null],
  ['a single code block', `<!-- x -->${code}`, null],
  ['code beside text', `<h1>а</h1>${code}`, 'форматирование текста'],
  ['two code blocks', code + code, 'форматирование текста'],
  ['an alignment', '<p style="text-align: center">а</p>', 'форматирование текста'],
  ['a mail address', '<p><a href="mailto:a@b.ru">а</a></p>', 'форматирование текста'],
  ['unknown markup', '<pre>а</pre><b>б</b>', 'и другое форматирование'],
  [
    'a table with a link and a picture',
    '<table><tr><td><a href="https://a.ru">а</a><img></td></tr></table>',
    '1 таблица, 1 картинка',
  ],
  ['checklists', list(2) + list(4) + list(1), '3 чек-листа (7 пунктов)'],
  [
    'links',
    '<p><a href=" ZELKORA://p/note/a">а</a><a href="https://a.ru">б</a><a href="http://a.ru">в</a></p>',
    '1 ссылка на страницу, 2 веб-ссылки',
  ],
])('%s', (_name, html, expected) => expect(items(html)).toBe(expected))

it('says that files stay with the page', () => {
  expect(lost('<div class="note-file-chip"></div>')).toHaveLength(3)
  expect(lost('<hr>')).toHaveLength(2)
})
