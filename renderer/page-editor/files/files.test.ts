// @vitest-environment jsdom
import { Slice } from 'prosemirror-model'
import { NodeSelection, TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { AttachedFile } from '../../../shared/channels/files'
import { registerArea } from '../../shell'
import { routeDroppedFiles } from '../../transfer/drops/drop-batch'
import { resolveOsDropZoneAtPoint } from '../../transfer/drops/os-drop-zone'
import { useToastStore } from '../../ui'
import { takePageFiles } from '../arriving/files'
import { EditorSession } from '../core/editor-session'

// The backend: what it answers to each channel, at once or when the test lets it.
let answers: Record<string, (payload: { fileId?: string }) => unknown>
/**
 * The sessions of the running test. page adds to it, and afterEach destroys them all, also when
 * the test has failed.
 */
let open: EditorSession[]

/**
 * A full record by default; the fields given come last and win, as in file({ kind: 'link' }).
 */
const file = (fields: Partial<AttachedFile>): AttachedFile => ({
  id: 'a1',
  item_id: 'n1',
  kind: 'copy',
  name: 'план.pdf',
  mime: 'application/pdf',
  size: 10,
  ...fields,
})

beforeEach(() => {
  open = []
  answers = { 'files:list': () => [] }
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  // jsdom does not decode pictures, so code that waits for one goes on at once.
  HTMLImageElement.prototype.decode = async () => {}
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  // A channel without an answer gives an empty object. Since the function is async, an answer that
  // throws becomes a rejected promise, as a failing backend would give.
  const invoke = async (channel: string, payload: object) => answers[channel]?.(payload) ?? {}
  const desktopOnlyChannels = new Set()
  const hasDroppedFilePath = () => false
  vi.stubGlobal('api', { invoke, on: () => () => {}, hasDroppedFilePath, desktopOnlyChannels })
})
afterEach(() => {
  for (const session of open) session.destroy()
  // The toast store is shared by the whole module, so toasts left here would show up in the next
  // test.
  for (const { id } of useToastStore.getState().toasts) useToastStore.getState().dismiss(id)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function page(value: string): EditorSession {
  const session = new EditorSession(document.body.appendChild(document.createElement('div')), {
    itemId: 'n1',
    value,
    baseFontPx: 15,
    undoCache: null,
    events: { onChange() {} },
    getScrollContainer: () => null,
  })
  open.push(session)
  return session
}

/**
 * Lets promises that are already answered run through. It is too short for the slow attachments
 * below, so those tests poll.
 */
const settled = () => new Promise(resolve => setTimeout(resolve, 5))
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
/**
 * The chip gets no mime here, so what it offers rests on its name and kind.
 */
const chipHtml = (name: string, kind = 'copy') =>
  `<div class="note-file-chip" data-file-id="a1" data-filename="${name}" data-kind="${kind}"></div>`
// The page in short: its texts, and files in brackets.
const shown = ({ view }: EditorSession) =>
  view.state.doc.children.map(node =>
    node.type.name === 'file_attachment_chip' ? `[${node.attrs.filename}]` : node.textContent,
  )
/**
 * Presses the first button with exactly this text. If there is none, nothing happens, and the test
 * fails only at its next expectation.
 */
const press = ({ view }: EditorSession, text: string) =>
  [...view.dom.querySelectorAll('button')].find(button => button.textContent === text)?.click()

/**
 * A plain event with the clipboard put onto it stands in for the browser's own. Its text is empty,
 * so only the files can bring something into the page.
 */
function paste({ view }: EditorSession, ...pasted: File[]): void {
  const clipboardData = {
    items: pasted.map(each => ({ type: each.type, kind: 'file', getAsFile: () => each })),
    getData: () => '',
  }
  const event = Object.assign(new Event('paste'), { clipboardData })
  view.pasteHTML('', event as unknown as ClipboardEvent)
}

describe('a file on its way into the page', () => {
  // Set to the resolver of the upload, so a test decides when the file is saved and can write in
  // the page before that.
  let arrive: (saved: AttachedFile) => void
  beforeEach(() => {
    const saved = new Promise(resolve => {
      arrive = resolve
    })
    answers['files:attach'] = () => saved
  })
  const pdf = () => new File(['x'], 'план.pdf', { type: 'application/pdf' })

  it('comes where it was pasted, and costs nothing that was written meanwhile', async () => {
    const session = page('<p>Один</p><p>Два</p><p>Три</p>')
    const { view } = session
    const { doc, tr } = view.state
    // The word "Два".
    view.dispatch(tr.setSelection(TextSelection.create(doc, 7, 10)))
    paste(session, pdf())
    await settled()
    // The first insertion adds 7 characters, which moves "Два" from 7 to 14. Position 16 is then
    // behind its second letter, hence "Дв!а". The file must follow both shifts and still stand
    // behind that paragraph.
    view.dispatch(view.state.tr.insertText('Новое. ', 1).insertText('!', 16))
    arrive(file({}))
    await settled()
    expect(shown(session)).toEqual(['Новое. Один', 'Дв!а', '[план.pdf]', 'Три'])
  })

  it('comes into the first of selected cells, and costs none of them', async () => {
    const session = page('<table><tr><td><p>аб</p></td><td><p>вг</p></td></tr></table>')
    const { state, dispatch } = session.view
    // Both numbers are the places before a cell. Table and row open at 0 and 1, so the first cell
    // is at 2. It takes 6 places, two for its letters and four for the edges of paragraph and
    // cell, so the next is at 8.
    dispatch(state.tr.setSelection(CellSelection.create(state.doc, 2, 8)))
    paste(session, pdf())
    arrive(file({}))
    await settled()
    const cells = session.view.state.doc.firstChild?.firstChild?.children
    expect(cells?.map(({ textContent }) => textContent)).toEqual(['аб', 'вг'])
    // Child 0 is the cell's own paragraph, so the file stands behind it.
    expect(cells?.[0]?.child(1).attrs.filename).toBe('план.pdf')
  })
})

describe('files that are dropped together', () => {
  it.each([
    [
      'in the text',
      ({ view }: EditorSession, files: File[]) => {
        // jsdom cannot tell a place from coordinates. 6 is the gap between the paragraphs, since
        // "Один" with its edges takes 0 to 6.
        vi.spyOn(view, 'posAtCoords').mockReturnValue({ pos: 6, inside: 0 })
        const event = Object.assign(new Event('drop'), { dataTransfer: { files } })
        // The handlers are asked directly, as no real drag takes place. The empty slice and false
        // say that nothing was moved from within the page.
        view.someProp('handleDrop', drop =>
          drop(view, event as unknown as DragEvent, Slice.empty, false),
        )
      },
    ],
    [
      'around it, for the caret',
      ({ view }: EditorSession, files: File[]) => {
        // Makes any point hit the text, so the drop zone is found without a layout.
        document.elementsFromPoint = () => [view.dom]
        return routeDroppedFiles({ files, dirs: [] }, resolveOsDropZoneAtPoint(1, 1))
      },
    ],
  ])('stand in their order: %s', async (_name, drop) => {
    vi.spyOn(console, 'error').mockReturnValue()
    // The uploads end in another order than the files were dropped: б, then г, then а. в is left
    // out on purpose, so its upload fails.
    const longMs: Record<string, number> = { 'а.pdf': 20, 'б.pdf': 0, 'г.pdf': 5 }
    answers['files:attach'] = async payload => {
      const { name } = payload as { name: string }
      if (!(name in longMs)) throw new Error('На диске нет места')
      await new Promise(resolve => setTimeout(resolve, longMs[name]))
      return file({ id: name, name })
    }
    const session = page('<p>Один</p><p>Два</p>')
    const { view } = session
    const leave = takePageFiles(session)
    // The page brings back the caret that it had before.
    await settled()
    // 5 is the end of "Один", so the files belong behind the first paragraph, the same place as in
    // the other case.
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 5)))
    const names = ['а.pdf', 'б.pdf', 'в.pdf', 'г.pdf']
    await drop(
      session,
      names.map(name => new File(['x'], name)),
    )
    await expect.poll(() => shown(session)).toContain('[г.pdf]')
    // Behind them one may write on in a line of one's own.
    const lines = shown(session).filter(line => line !== '')
    // The order is that of the drop, not of the uploads, and the failed file leaves no gap.
    expect(lines).toEqual(['Один', '[а.pdf]', '[б.pdf]', '[г.pdf]', 'Два'])
    leave?.()
  })

  it('cost no selected word when they are dropped around the text', async () => {
    const session = page('<p>Один два</p>')
    const leave = takePageFiles(session)
    await settled()
    const { doc, tr } = session.view.state
    // Selects "Один", from 1 to 5. A drop that replaced the selection would lose the word.
    session.view.dispatch(tr.setSelection(TextSelection.create(doc, 1, 5)))
    answers['files:attach'] = () => file({})
    const drawn = [session.view.dom]
    Object.assign(document, { elementsFromPoint: () => drawn, elementFromPoint: () => drawn[0] })
    const files = [new File(['x'], 'план.pdf')]
    await routeDroppedFiles({ files, dirs: [] }, resolveOsDropZoneAtPoint(1, 1))
    // The paragraph is split behind the selected word, and the space stays with the second half.
    await expect.poll(() => shown(session)).toEqual(['Один', '[план.pdf]', ' два'])
    leave?.()
  })
})

describe('the chip', () => {
  const buttons = (session: EditorSession) =>
    [...session.view.dom.querySelectorAll<HTMLElement>('.note-file-chip > button')]
      .filter(button => !button.hidden)
      .map(button => button.textContent)

  // Runs while the tests are collected, so the command is there before the first chip is drawn.
  registerArea({ id: 'search', commands: { findInFile() {} } })

  it.each([
    ['план.pdf', 'copy', ['⋯']],
    ['смета.XLSX', 'copy', ['Просмотр', 'В таблицу', '⋯']],
    ['счета.csv', 'copy', ['Найти в файле…', 'Просмотр', 'В таблицу', '⋯']],
    ['договор.docx', 'copy', ['В текст', '⋯']],
    ['фото.png', 'copy', ['В картинку', '⋯']],
    ['смета.xlsx', 'link', ['⋯']],
  ])('offers for %s as a %s: %j', (name, kind, expected) => {
    // Read without waiting, so this is what the chip offers before the backend has answered. The
    // upper-case XLSX shows that the ending counts in either case, and the last row that a link
    // gets no conversion.
    expect(buttons(page(chipHtml(name, kind)))).toEqual(expected)
  })

  it('opens its menu by the key, too', async () => {
    answers['files:list'] = async () => [file({})]
    const { view } = page(chipHtml('план.pdf'))
    // Selecting the chip is what makes it listen for the key.
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)))
    // The event goes to the text, not to the chip, as with the real key. The button must not be 2,
    // which the chip leaves to its listener for the right press.
    view.dom.dispatchEvent(new MouseEvent('contextmenu', { button: -1, cancelable: true }))
    await settled()
    // The first item of the menu has the focus, so one can go on with the keyboard.
    expect(document.activeElement?.textContent).toBe('Открыть в приложении')
  })

  it('shows a broken link, and that it was bound anew', async () => {
    // Read at each call of the list, so the change below shows in the next answer.
    let status: 'missing' | 'ok' = 'missing'
    answers['files:list'] = () => [file({ kind: 'link', link_status: status })]
    answers['files:relink'] = () => {
      status = 'ok'
      // This answer has no link status. The badge can go only because the list is asked again
      // after the binding.
      return file({})
    }
    const session = page(chipHtml('план.pdf', 'link'))
    await settled()
    const badges = () =>
      [...session.view.dom.querySelectorAll('.note-file-chip-badge')].map(each => each.textContent)
    expect(badges()).toEqual(['ссылка', 'недоступно'])
    press(session, '⋯')
    await settled()
    press(session, 'Привязать файл…')
    await settled()
    expect(badges()).toEqual(['ссылка'])
  })

  const sheet = (name: string, rows: string[][], truncated = false) => ({
    name,
    rows,
    totalRows: rows.length,
    truncated,
  })
  const data = [
    ['Товар', 'Цена'],
    ['Стол', '12'],
  ]

  // A sheet of blanks does not count, so in the first case one table remains and needs no name
  // above it. Two tables get their names. A cut-off sheet keeps the chip, as the table does not
  // hold all of it, and so does a file with nothing to show. The empty text at the end is a last
  // paragraph.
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
    // One step back is enough to bring the chip again.
    session.undo()
    expect(shown(session)).toContain('[смета.xlsx]')
  })

  it('becomes text with its pictures', async () => {
    const picture = '<img src="zelkora-attachment://n1/ab.png" data-attachment-id="ab" width="9">'
    // The picture stands within a paragraph here, but is expected as a block of its own behind it,
    // with its id and width kept.
    const html = `<h1>Договор</h1><p>Подпись: ${picture}</p><ol><li>Раз</li></ol><table><tr><td><p>А</p></td></tr></table>`
    answers['files:convertDocx'] = () => ({ html })
    const session = page(chipHtml('договор.docx'))
    press(session, 'В текст')
    await settled()
    const { children } = session.view.state.doc
    expect(children.map(({ type }) => type.name)).toEqual([
      'heading',
      'paragraph',
      'image_figure',
      'ordered_list',
      'zelkora_table',
      'paragraph',
    ])
    expect(children[2]?.attrs).toMatchObject({ attachmentId: 'ab', width: 9 })
  })

  it('keeps raised numbers and small headings', async () => {
    const html = '<h4>Объём</h4><p>10<sup>6</sup> м<sup>3</sup></p>'
    answers['files:convertDocx'] = () => ({ html })
    const session = page(chipHtml('договор.docx'))
    press(session, 'В текст')
    await settled()
    // The small heading comes in as h3, and the raised digits become characters of their own, so
    // no sup is left.
    expect(session.getValue()).toBe('<h3>Объём</h3><p>10⁶ м³</p>')
  })

  it('becomes text, unless it was taken away meanwhile', async () => {
    let arrive: (answer: unknown) => void = () => {}
    answers['files:convertDocx'] = () =>
      new Promise(resolve => {
        // Kept aside, so the answer comes only after the chip has been deleted.
        arrive = resolve
      })
    const session = page(`${chipHtml('договор.docx')}<p>Текст</p>`)
    press(session, 'В текст')
    await settled()
    const { view } = session
    // The chip takes a single place, so 0 to 1 is the whole of it.
    view.dispatch(view.state.tr.delete(0, 1))
    arrive({ html: '<h1>Договор</h1>' })
    await settled()
    // The late text is dropped and the page stays as it was; a toast tells why.
    expect(session.getValue()).toBe('<p>Текст</p>')
    expect(toasts()).toEqual(['Файл-чип не найден\u00a0— возможно, удалён'])
  })
})
