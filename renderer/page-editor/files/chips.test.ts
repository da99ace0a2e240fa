// @vitest-environment jsdom
import { NodeSelection } from 'prosemirror-state'
import { describe, expect, it } from 'vitest'
import { emitItemFilesChanged } from '../../items/files/item-files'
import { registerArea } from '../../shell'
import { useToastStore } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { answers, file, page, settled, shown } from './testing'

/**
 * The messages of the toasts that are up, in the order of the store.
 */
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
const chipHtml = (name: string, kind = 'copy') =>
  `<div class="note-file-chip" data-file-id="a1" data-filename="${name}" data-kind="${kind}"></div>`
/**
 * Goes by the exact label and clicks the first match. If there is none it does nothing, and the
 * test fails only at its next expectation.
 */
const press = ({ view }: EditorSession, text: string) =>
  [...view.dom.querySelectorAll('button')].find(button => button.textContent === text)?.click()

describe('the chip', () => {
  // Direct children of the chip only: the rows of an open menu lie one level deeper and are not
  // counted.
  const buttons = (session: EditorSession) =>
    [...session.view.dom.querySelectorAll<HTMLElement>('.note-file-chip > button')]
      .filter(button => !button.hidden)
      .map(button => button.textContent)

  // The hooks of a chip include findInFile only if the shell has such a command when they are
  // made, so it has to be registered before a page opens.
  registerArea({ id: 'search', commands: { findInFile() {} } })

  it.each([
    ['план.pdf', 'copy', ['⋯']],
    ['смета.XLSX', 'copy', ['Просмотр', 'В таблицу', '⋯']],
    ['счета.csv', 'copy', ['Найти в файле…', 'Просмотр', 'В таблицу', '⋯']],
    ['договор.docx', 'copy', ['В текст', '⋯']],
    ['фото.png', 'copy', ['В картинку', '⋯']],
    ['смета.xlsx', 'link', ['⋯']],
  ])('offers for %s as a %s: %j', (name, kind, expected) => {
    expect(buttons(page(chipHtml(name, kind)))).toEqual(expected)
  })

  it('opens its menu by the key, too', async () => {
    answers['files:list'] = async () => [file({})]
    const { view } = page(chipHtml('план.pdf'))
    // The chip is the first node of the page, so it starts at 0.
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)))
    view.dom.dispatchEvent(new MouseEvent('contextmenu', { button: -1, cancelable: true }))
    await settled()
    // The menu moves the focus to its first row once the items have come, and only if its opener
    // has the focus then.
    expect(document.activeElement?.textContent).toBe('Открыть в приложении')
  })

  it('shows a broken link, and that it was bound anew', async () => {
    // Read at each request, so a later change shows in the next list without a new answer being
    // set.
    let status: 'missing' | 'ok' = 'missing'
    answers['files:list'] = () => [file({ kind: 'link', link_status: status })]
    // The file comes back under another id and name; the chip has to take over both, as the last
    // expectation checks.
    answers['files:relink'] = () => {
      status = 'ok'
      return file({ id: 'a2', name: 'план 2.pdf' })
    }
    const session = page(chipHtml('план.pdf', 'link'))
    await settled()
    const badges = () =>
      [...session.view.dom.querySelectorAll('.note-file-chip-badge')].map(each => each.textContent)
    expect(badges()).toEqual(['ссылка', 'недоступно'])
    press(session, '⋯')
    // The rows are in the menu only after their promise has resolved. Pressing earlier would find
    // no button.
    await settled()
    press(session, 'Привязать файл…')
    await settled()
    expect(badges()).toEqual(['ссылка'])
    expect(session.getValue()).toContain('data-file-id="a2" data-filename="план 2.pdf"')
  })

  it('shows a linked file again whose disk was away', async () => {
    let status: 'missing' | 'ok' = 'missing'
    answers['files:list'] = () => [file({ kind: 'link', link_status: status })]
    const { view } = page(chipHtml('план.pdf', 'link'))
    await settled()
    expect(view.dom.textContent).toContain('недоступно')
    status = 'ok'
    // Wakes the listeners of this item only. The list is then asked for again, since the shared
    // request lasts no longer than the microtask after it was made.
    emitItemFilesChanged('n1')
    await settled()
    expect(view.dom.textContent).not.toContain('недоступно')
  })

  const sheet = (name: string, rows: string[][], truncated = false) => ({
    name,
    rows,
    totalRows: rows.length,
    truncated,
  })
  // The first row becomes the header of the table.
  const data = [
    ['Товар', 'Цена'],
    ['Стол', '12'],
  ]

  // The blank second sheet of the first case is dropped, so no heading appears; two filled sheets
  // get one each. With truncated set the chip stays above its table, and with no filled cell the
  // page is left as it was.
  it.each([
    ['one sheet', [sheet('А', data), sheet('Б', [[' ']])], ['ТоварЦенаСтол12', '']],
    [
      'two sheets',
      [sheet('А', data), sheet('Б', data)],
      ['А', 'ТоварЦенаСтол12', 'Б', 'ТоварЦенаСтол12', ''],
    ],
    ['more than a page takes', [sheet('А', data, true)], ['[смета.xlsx]', 'ТоварЦенаСтол12', '']],
    ['nothing', [sheet('А', [['']])], ['[смета.xlsx]', '']],
  ])('becomes tables: %s', async (_name, sheets, expected) => {
    answers['files:readSpreadsheet'] = () => ({ sheets })
    const session = page(chipHtml('смета.xlsx'))
    press(session, 'В таблицу')
    await settled()
    expect(shown(session)).toEqual(expected)
    // Taking out the chip and putting in the tables is one transaction, so a single undo has to be
    // enough.
    session.undo()
    expect(shown(session)).toContain('[смета.xlsx]')
  })

  // Nothing is lacking, so the text replaces the chip. Tests spread it and raise single counts.
  const missing = { pictures: 0, charts: 0, comments: 0, changes: 0, headers: 0 }

  it('becomes text with its pictures', async () => {
    const picture = '<img src="zelkora-attachment://n1/ab.png" data-attachment-id="ab" width="9">'
    const html = `<h1>Договор</h1><p>Подпись: ${picture}</p><ol><li>Раз</li></ol><table><tr><td><p>А</p></td></tr></table>`
    answers['files:convertDocx'] = () => ({ html, missing })
    const session = page(chipHtml('договор.docx'))
    press(session, 'В текст')
    await settled()
    const { children } = session.view.state.doc
    // The picture leaves its paragraph and becomes a block behind it. The table comes last in the
    // html, yet a paragraph follows it.
    expect(children.map(({ type }) => type.name)).toEqual([
      'heading',
      'paragraph',
      'image_figure',
      'ordered_list',
      'zelkora_table',
      'paragraph',
    ])
    // Index 2 is the figure, after heading and paragraph. The width arrives as the string "9" and
    // is kept as a number.
    expect(children[2]?.attrs).toMatchObject({ attachmentId: 'ab', width: 9 })
  })

  it('keeps raised numbers and small headings', async () => {
    const html = '<h4>Объём</h4><p>10<sup>6</sup> м<sup>3</sup></p>'
    answers['files:convertDocx'] = () => ({ html, missing })
    const session = page(chipHtml('договор.docx'))
    press(session, 'В текст')
    await settled()
    // The fourth heading level becomes the third, and raised digits become characters of their
    // own: 6 turns into ⁶.
    expect(session.getValue()).toBe('<h3>Объём</h3><p>10⁶ м³</p>')
  })

  it('leads to its headings as it did in Word', async () => {
    const html = '<p><a href="#_Toc12">Итоги</a></p><h1><a id="_Toc12"></a>Итоги</h1>'
    answers['files:convertDocx'] = () => ({ html, missing })
    // Another one has come here before.
    const former = '<h1 data-anchor-id="toc12">Итоги</h1>'
    const session = page(`${former}${chipHtml('отчёт.docx')}`)
    press(session, 'В текст')
    await settled()
    // Takes the name from the link, since the test fixes only that it differs from the one already
    // used.
    const [, name] = /href="#(\w+)"/.exec(session.getValue()) ?? []
    expect(name).not.toBe('toc12')
    // Link and new heading must share the new name, while the former heading keeps its own;
    // otherwise the link would lead to the wrong one.
    expect(session.getValue()).toBe(
      `${former}<p><a href="#${name}">Итоги</a></p><h1 data-anchor-id="${name}">Итоги</h1>`,
    )
  })

  it('becomes text, unless it was taken away meanwhile', async () => {
    let arrive: (answer: unknown) => void = () => {}
    // The answer is held back until arrive is called, which leaves time to change the page. Before
    // the request is made arrive is still the empty function, hence the wait after the press.
    answers['files:convertDocx'] = () =>
      new Promise(resolve => {
        arrive = resolve
      })
    const session = page(`${chipHtml('договор.docx')}<p>Текст</p>`)
    press(session, 'В текст')
    await settled()
    const { view } = session
    // The chip fills 0 to 1, so this removes it and leaves the paragraph.
    view.dispatch(view.state.tr.delete(0, 1))
    arrive({ html: '<h1>Договор</h1>', missing })
    await settled()
    expect(session.getValue()).toBe('<p>Текст</p>')
    // The whole list is compared: a message of success besides this one would fail.
    expect(toasts()).toEqual(['Файл-чип не найден\u00a0— возможно, удалён'])
  })

  it('stays above its text when that lacks something', async () => {
    const html = '<p>Итог:<span style="white-space: pre-wrap">\t</span>5</p>'
    // Two counts above zero are enough to keep the chip; the text goes in behind it.
    answers['files:convertDocx'] = () => ({ html, missing: { ...missing, charts: 2, comments: 1 } })
    const session = page(chipHtml('отчёт.docx'))
    press(session, 'В текст')
    await settled()
    // The tab has to survive the reading, as its span asks for white space to be kept.
    expect(shown(session).slice(0, 2)).toEqual(['[отчёт.docx]', 'Итог:\t5'])
    // The names come in the fixed order of the kinds, each in the plural form for its count. A
    // string given to toMatch only has to occur in the message.
    expect(toasts().at(-1)).toMatch('Не перенеслись: 2 диаграммы, 1 примечание')
  })
})
