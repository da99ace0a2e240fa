// @vitest-environment jsdom
import { Slice } from 'prosemirror-model'
import { TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { AttachedFile } from '../../../shared/channels/files'
import { routeDroppedFiles } from '../../transfer/drops/drop-batch'
import { resolveOsDropZoneAtPoint } from '../../transfer/drops/os-drop-zone'
import { useToastStore } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { type } from '../editor/testing'
import { answers, file, page, settled, shown } from '../files/testing'
import { takePageFiles } from './files'

/**
 * Pastes files and nothing else: the HTML and every getData answer are empty, so content can come
 * in through the items alone.
 */
function paste({ view }: EditorSession, ...pasted: File[]): void {
  const clipboardData = {
    items: pasted.map(each => ({ type: each.type, kind: 'file', getAsFile: () => each })),
    getData: () => '',
  }
  // A real ClipboardEvent has clipboardData as a read-only getter, so the field is put on a plain
  // Event instead.
  const event = Object.assign(new Event('paste'), { clipboardData })
  view.pasteHTML('', event as unknown as ClipboardEvent)
}

const SECTION =
  '<div class="note-section"><div class="note-section-body"><p>Один</p><p>Два</p></div></div><p>Три</p>'

describe('a file on its way into the page', () => {
  let arrive: (saved: AttachedFile) => void
  beforeEach(() => {
    // The answer is held back until a test calls arrive, which leaves time to write or move the
    // caret between the paste and the saved file. A promise settles once, so several files of one
    // test all get the same answer.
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
    // The first insertion is seven characters long and moves "Два" from 7 to 14, so 16 lies behind
    // its second letter and gives "Дв!а". The word was selected at the paste, yet it has to
    // survive with the change.
    view.dispatch(view.state.tr.insertText('Новое. ', 1).insertText('!', 16))
    arrive(file({}))
    await settled()
    expect(shown(session)).toEqual(['Новое. Один', 'Дв!а', '[план.pdf]', 'Три'])
  })

  // Both ranges begin at "Два" and end at the start of "Три", one line further. "Два" is replaced
  // as a whole line, while "Три", where the selection only touches the start, has to stay.
  it.each([
    ['a point', '<ul><li><p>Один</p></li><li><p>Два</p></li></ul><p>Три</p>', 11, 18],
    ['a line of a section', SECTION, 8, 14],
  ])('stays when one writes on, pasted over %s', async (_name, value, from, to) => {
    const session = page(value)
    const { view } = session
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
    paste(session, pdf())
    arrive(file({}))
    await settled()
    type(session, '!')
    expect(shown(session).filter(Boolean)).toEqual(['Один', '[план.pdf]', '!', 'Три'])
  })

  it('stays in the cell, and so does what was pasted with it', async () => {
    const session = page('<table><tr><td><p>аб</p></td><td><p>вг</p></td></tr></table>')
    const { view } = session
    // Table, row, cell and paragraph each take one position, so "аб" starts at 4 and 6 is its end.
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 6)))
    paste(session, pdf(), new File(['x'], 'вид.png', { type: 'image/png' }), pdf())
    arrive(file({}))
    await settled()
    type(session, '!')
    const cells = view.state.doc.firstChild?.firstChild?.children
    // The five children are the line "аб", the three files and the line that takes the "!";
    // textContent joins the two lines to "аб!".
    expect(cells?.map(({ childCount, textContent }) => [childCount, textContent])).toEqual([
      [5, 'аб!'],
      [1, 'вг'],
    ])
  })

  it('leaves the caret in the point below where one writes on', async () => {
    const session = page('<ul><li><p>Один</p></li><li><p>Два</p></li><li><p>Три</p></li></ul>')
    const { view } = session
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 11, 14)))
    paste(session, pdf())
    await settled()
    // "Три" runs from 18 to 21, so the caret goes to its end while the file is still on its way.
    // The chip then replaces "Два" further up, and the caret has to move along with its own line.
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 21)))
    arrive(file({}))
    await settled()
    type(session, '!')
    expect(shown(session).filter(Boolean)).toEqual(['Один', '[план.pdf]', 'Три!'])
  })

  it('comes into the first of selected cells, and costs none of them', async () => {
    const session = page('<table><tr><td><p>аб</p></td><td><p>вг</p></td></tr></table>')
    const { state, dispatch } = session.view
    // A cell selection is given by the positions right before its cells: the first cell opens at 2
    // and, six positions long, ends at 8, where the second one opens.
    dispatch(state.tr.setSelection(CellSelection.create(state.doc, 2, 8)))
    paste(session, pdf())
    arrive(file({}))
    await settled()
    const cells = session.view.state.doc.firstChild?.firstChild?.children
    expect(cells?.map(({ textContent }) => textContent)).toEqual(['аб', 'вг'])
    expect(cells?.[0]?.child(1).attrs.filename).toBe('план.pdf')
  })

  it('becomes a table, too, when its page was left and opened again before the answer', async () => {
    const left = page('')
    const leave = takePageFiles(left)
    paste(left, pdf())
    arrive(file({ name: 'смета.xlsx' }))
    await settled()
    // Leaving clears the registration under the item's id, whoever holds it. It has to come before
    // the page is taken again, or it would remove the new session's registration.
    leave?.()
    left.destroy()
    const session = page(left.getValue())
    const leaveAgain = takePageFiles(session)
    answers['files:readSpreadsheet'] = () => ({ sheets: [{ name: 'А', rows: [['12']] }] })
    const [offer] = useToastStore.getState().toasts
    // The offer was made by the session that is gone. Its click only queues a 'convert' task for
    // the item, which is how the session that is open now can carry it out.
    offer?.actions?.[0]?.onClick()
    await settled()
    expect(shown(session)).toContain('12')
    leaveAgain?.()
  })
})

describe('files that are dropped together', () => {
  it.each([
    [
      'in the text',
      ({ view }: EditorSession, files: File[]) => {
        // "Один" ends at 5, so 6 lies between the two paragraphs. jsdom has no layout to find a
        // position from coordinates, so the answer is given here.
        vi.spyOn(view, 'posAtCoords').mockReturnValue({ pos: 6, inside: 0 })
        const event = Object.assign(new Event('drop'), { dataTransfer: { files } })
        view.someProp('handleDrop', drop =>
          drop(view, event as unknown as DragEvent, Slice.empty, false),
        )
      },
    ],
    [
      'around it, for the caret',
      ({ view }: EditorSession, files: File[]) => {
        // With no layout, the point 1, 1 hits whatever this answers: the editor's own element.
        document.elementsFromPoint = () => [view.dom]
        return routeDroppedFiles({ files, dirs: [] }, resolveOsDropZoneAtPoint(1, 1))
      },
    ],
  ])('stand in their order: %s', async (_name, drop) => {
    vi.spyOn(console, 'error').mockReturnValue()
    // The first file takes longest, so chips placed in order of arrival would stand wrong. "в.pdf"
    // is not listed and fails, which must neither stop those behind it nor leave a gap.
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
    // 5 is the end of "Один". The drop around the text goes by this caret, the drop in the text by
    // the mocked position; both have to give the same lines.
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 5)))
    const names = ['а.pdf', 'б.pdf', 'в.pdf', 'г.pdf']
    await drop(
      session,
      names.map(name => new File(['x'], name)),
    )
    // The drop can be over before the files are stored. "г.pdf" is placed last, so once its chip
    // shows, the others are settled too.
    await expect.poll(() => shown(session)).toContain('[г.pdf]')
    // Behind them one may write on in a line of one's own.
    const lines = shown(session).filter(line => line !== '')
    expect(lines).toEqual(['Один', '[а.pdf]', '[б.pdf]', '[г.pdf]', 'Два'])
    // One undo takes back all three chips, because placeInOrder marks everything it dispatches
    // with the same key until it ends.
    session.undo()
    expect(shown(session).filter(line => line !== '')).toEqual(['Один', 'Два'])
    leave?.()
  })

  it('cost no selected word when they are dropped around the text', async () => {
    const session = page('<p>Один два</p>')
    const leave = takePageFiles(session)
    await settled()
    const { doc, tr } = session.view.state
    // 1 to 5 is the selected "Один". A drop around the text uses only the end of the selection, so
    // the chip splits the line at 5 and leaves "Один" and " два" on its two sides.
    session.view.dispatch(tr.setSelection(TextSelection.create(doc, 1, 5)))
    answers['files:attach'] = () => file({})
    const drawn = [session.view.dom]
    Object.assign(document, { elementsFromPoint: () => drawn, elementFromPoint: () => drawn[0] })
    const files = [new File(['x'], 'план.pdf')]
    await routeDroppedFiles({ files, dirs: [] }, resolveOsDropZoneAtPoint(1, 1))
    await expect.poll(() => shown(session)).toEqual(['Один', '[план.pdf]', ' два'])
    leave?.()
  })
})
