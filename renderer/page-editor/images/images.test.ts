// @vitest-environment jsdom
import { Slice } from 'prosemirror-model'
import { NodeSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { attachmentChannels } from '../../../shared/channels/attachments'
import { useToastStore } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { caretAt, memoryCache, type } from '../editor/testing'
import { answers, page, settled } from '../files/testing'
import { copyableImageUrl } from './image-copy'
import { clampImageWidth, displayScaleOf, maxImageWidth, pastedBitmapWidth } from './image-size'
import { placeImageToolbar } from './toolbar-place'

/**
 * Just the head of a GIF, which gives a size of 2 by 1. No pixels follow, as the tests need only
 * the type and the size.
 */
const GIF = btoa('GIF89a\x02\x00\x01\x00\x00\x00')
/**
 * Compared as text, so the order of the attributes counts.
 */
const STORED = 'src="zelkora-attachment://n_1/ab.gif" data-attachment-id="ab"'

// The backend, which answers when the test says so.
let requests: {
  /**
   * One call to the backend that is still open, in the order in which the calls came.
   */
  channel: string
  payload: { url?: string; names?: string[] }
  answer(value: unknown): void
}[]

// A fresh queue for each test, and every attachment channel put in it. Nothing is answered by
// itself, so a test can act between a request and its answer.
beforeEach(() => {
  requests = []
  for (const channel of Object.keys(attachmentChannels)) {
    answers[channel] = payload =>
      new Promise((resolve, reject) => {
        // An `Error` rejects the call, anything else resolves it.
        const answer = (value: unknown) => (value instanceof Error ? reject(value) : resolve(value))
        requests.push({ channel, payload, answer })
      })
  }
})

const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)

/**
 * Answers the oldest open request and lets the page take it in. With none open it only waits.
 */
async function answer(value: unknown): Promise<void> {
  requests.shift()?.answer(value)
  await settled()
}

function pasteFile(session: EditorSession, file: File, html = ''): void {
  pasteFiles(session, [file], html)
}

function pasteFiles(session: EditorSession, files: readonly File[], html = ''): void {
  const clipboardData = {
    items: files.map(file => ({ type: file.type, kind: 'file', getAsFile: () => file })),
    // The same HTML for whatever type is asked for, plain text included.
    getData: () => html,
  }
  const event = Object.assign(new Event('paste'), { clipboardData })
  session.view.pasteHTML(html, event as unknown as ClipboardEvent)
}

/**
 * A new file at each call. All its characters are below 128, so the string gives the same bytes.
 */
const bitmap = () => new File([atob(GIF)], 'снимок.gif', { type: 'image/gif' })

describe('a pasted picture', () => {
  it('keeps its place while one writes on, and outlives undo and redo', async () => {
    const session = page('<p>аб</p>')
    session.focus('end')
    pasteFile(session, bitmap())
    // One text goes in behind the placeholder and five letters before it, so the picture has to
    // arrive five positions further on.
    session.view.dispatch(session.view.state.tr.insertText('после').insertText('Новое', 1))
    await settled()
    await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
    const figure =
      `<figure class="note-img-figure"><img ${STORED} alt="снимок.gif" ` +
      'data-natural-width="2" data-natural-height="1"></figure>'
    const written = session.getValue()
    expect(written).toContain(figure)
    // The picture stands between the two texts, where it was pasted.
    expect(written).toMatch(/Новое.*<figure.*после/)

    // The text and the picture's arrival are one step: only the text is taken back.
    session.undo()
    await settled()
    expect(session.getValue()).toContain(figure)
    expect(session.getValue()).not.toContain('Новое')
    // The second undo takes back the paste itself, and leaves no placeholder.
    session.undo()
    expect(session.getValue()).toBe('<p>аб</p>')
    session.redo()
    session.redo()
    await settled()
    // Redone, the picture comes back stored and not as a placeholder, though no request is
    // answered again.
    expect(session.getValue()).toBe(written)
  })

  it('that comes after an undo leaves all other steps at their places', async () => {
    // Shared by both pages, so the second one can undo what was done in the first.
    const cache = memoryCache()
    const first = page('<p>Май</p><p>Итоги</p>', cache)
    caretAt(first, 'Май')
    // Isn't stored.
    type(first, ' ')
    caretAt(first, 'Итоги')
    pasteFile(first, bitmap())
    type(first, 'раз')
    await settled()
    await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
    first.undo()
    await settled()
    // Taken after the undo, with only ` поездки` still to be typed: that is what one undo in the
    // second page must lead back to.
    const before = first.getValue()
    caretAt(first, 'Итоги')
    type(first, ' поездки')
    const left = first.getValue()
    first.destroy()

    const second = page(left, cache)
    second.undo()
    expect(second.getValue()).toBe(before)
  })

  it('comes to the page also when that was closed meanwhile', async () => {
    const first = page('<p></p>')
    pasteFile(first, bitmap())
    await settled()
    // Read before the answer, so it holds the placeholder with its token.
    const body = first.getValue()
    first.destroy()
    // No page is open to take this in. The second one has to find the outcome by the token.
    await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
    const second = page(body)
    await settled()
    expect(second.getValue()).toContain(STORED)
  })

  it('comes with all others that were copied together', async () => {
    const session = page('<p>аб</p>')
    pasteFiles(session, [bitmap(), new File([atob(GIF)], 'два.gif', { type: 'image/gif' })])
    await settled()
    // Each picture has a request of its own, answered here in the order of the files.
    for (const id of ['ab', 'cd']) await answer({ id, url: `zelkora-attachment://n_1/${id}.gif` })
    expect(session.getValue().match(/alt="[^"]*"/g)).toEqual(['alt="снимок.gif"', 'alt="два.gif"'])
    // Both came with one paste, and one undo takes both away.
    session.undo()
    expect(session.getValue()).toBe('<p>аб</p>')
  })

  it('leaves with a message when it can not be stored', async () => {
    // Keeps the expected failure out of the test's output.
    vi.spyOn(console, 'error').mockReturnValue()
    const session = page('<p>текст</p>')
    pasteFile(session, bitmap())
    await settled()
    await answer(new Error('На диске нет места'))
    // A file has no address, so no link is left in its place either.
    expect(session.getValue()).not.toContain('figure')
    expect(toasts()).toEqual(['На диске нет места'])
  })
})

it('tells what of a copied page is only in another store', async () => {
  const session = page('<p></p>')
  const chip = (id: string) =>
    `<div class="note-file-chip" data-file-id="${id}" data-filename="акт.pdf"></div>`
  const embed = '<div class="note-page-embed" data-page-id="n_9"></div>'
  const html = `<p>а</p><figure><img ${STORED}></figure>${chip('f1')}${chip('f2')}${embed}`
  const event = Object.assign(new Event('paste'), { clipboardData: { getData: () => html } })
  session.view.pasteHTML(html, event as unknown as ClipboardEvent)
  // Pictures, files and pages are asked about in one request, in the order of the text.
  expect(requests[0]?.payload).toEqual({ names: ['ab', 'f1', 'f2', 'n_9'] })
  // The answer names what is in the other store. `n_9` isn't among it, so the message counts one
  // picture and two files and no page.
  await answer(['ab', 'f1', 'f2'])
  expect(toasts()).toEqual(['Вставлено не всё. В другом хранилище остались: 1 картинка, 2 файла.'])
})

it.each(['keys', 'menu'])(
  'comes along alone from another store as it was shown, by %s',
  async way => {
    const session = page('<p></p>')
    const html =
      '<figure class="note-img-figure" data-rotation="90" data-pm-slice="0 0 []">' +
      `<img src="data:image/gif;base64,${GIF}" data-turned="90" data-zelkora-src="zelkora-attachment://n_9/cd.png"` +
      ' data-attachment-id="cd" alt="Схема" width="100"></figure>'
    // The menu hands over no pixels beside the text.
    pasteFiles(session, way === 'keys' ? [bitmap()] : [], html)
    // First comes the question which names are foreign, then the storing of the picture's data.
    await answer(['cd'])
    await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
    // The pixels are turned already and 2 by 1, so the upright picture was 1 by 2. Shown 100 wide
    // it was 200 high, which is the width of the turned one. The rotation has to go, or it would
    // be turned twice.
    expect(session.getValue()).toContain(`${STORED} alt="Схема" width="200"`)
    expect(session.getValue()).not.toContain('data-rotation')
    expect(toasts()).toEqual([])
  },
)

it('come along from another store among text, by what was copied of them', async () => {
  const session = page('<p></p>')
  const picture = (name: string) =>
    `<figure class="note-img-figure"><img src="data:image/gif;base64,${GIF}" data-zelkora-src="zelkora-attachment://n_9/${name}.gif" data-attachment-id="${name}" alt="${name}"></figure>`
  const html = `<p data-pm-slice="0 0 []">а</p>${picture('here')}<p>б</p>${picture('there')}`
  const event = Object.assign(new Event('paste'), { clipboardData: { getData: () => html } })
  session.view.pasteHTML(html, event as unknown as ClipboardEvent)
  type(session, 'в')
  // Only the second is foreign. The first keeps its old address, and just one picture is stored.
  await answer(['there'])
  await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
  expect(session.getValue()).toContain('n_9/here.gif" data-attachment-id="here"')
  expect(session.getValue()).toContain(`${STORED} alt="there"`)
  // What was typed meanwhile doesn't take them along.
  session.undo()
  // The first undo takes back only the typed letter, though the picture arrived after it.
  expect(session.getValue()).not.toContain('в')
  expect(session.getValue()).toContain(`${STORED} alt="there"`)
  session.undo()
  session.redo()
  // Undone and redone, the paste has the stored address and not the one it came with.
  expect(session.getValue()).toContain(`${STORED} alt="there"`)
  expect(toasts()).toEqual([])
})

it('pasted over selected cells, comes into the first and costs none of them', async () => {
  const session = page('<table><tr><td><p>аб</p></td><td><p>вг</p></td></tr></table>')
  const { state, dispatch } = session.view
  // The table and the row open at 0 and 1, so the first cell is at 2. Its paragraph of two letters
  // makes it 6 long, which puts the second at 8.
  dispatch(state.tr.setSelection(CellSelection.create(state.doc, 2, 8)))
  // The HTML holds nothing but the picture, so the file is taken for it.
  pasteFile(session, bitmap(), '<img src="https://example.org/снимок.gif">')
  await settled()
  await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
  const row = session.view.state.doc.firstChild?.firstChild
  expect(row?.children.map(cell => cell.children.map(block => block.type.name))).toEqual([
    ['paragraph', 'image_figure', 'paragraph'],
    ['paragraph'],
  ])
  expect(row?.textContent).toBe('абвг')
})

it('is selected by a press, also below a word in a cell', () => {
  const { view } = page(`<table><tr><td><p>аб</p><img ${STORED}></td></tr></table>`)
  const picture = view.dom.querySelector('td figure')
  // Without a figure the position is -1, and the test fails below instead of passing by chance.
  const pos = picture ? view.posAtDOM(picture, 0) : -1
  // jsdom lays nothing out, so the place under the pointer has to be given.
  vi.spyOn(view, 'posAtCoords').mockReturnValue({ pos, inside: pos })
  for (const type of ['mousedown', 'mouseup']) {
    picture?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
  }
  expect(view.state.selection).toEqual(NodeSelection.create(view.state.doc, pos))
})

it('takes a text as text, also when its picture comes along', () => {
  const session = page('<p></p>')
  // The HTML has words of its own, so the file beside it is left out and nothing is stored.
  pasteFile(session, bitmap(), '<p>Из другой программы</p>')
  expect(session.getValue()).toBe('<p>Из другой программы</p>')
})

// The bar marks the drop, the second text is what stays in the first block. Within a word the
// nearer end wins: of five letters, two before the bar lead to its start and three to its end. A
// hyphen doesn't end a word.
it.each([
  ['сл|ово два', ''],
  ['сло|во два', 'слово'],
  ['раз сл|ово', 'раз '],
  ['раз |слово', 'раз '],
  ['кто-т|о раз', 'кто-то'],
])('pictures dropped at "%s" tear no word apart, and leave together', async (text, before) => {
  const session = page(`<p>${text.replace('|', '')}</p>`)
  // The opening of the paragraph takes one position, so the first letter stands at 1.
  const pos = 1 + text.indexOf('|')
  vi.spyOn(session.view, 'posAtCoords').mockReturnValue({ pos, inside: 0 })
  const event = Object.assign(new Event('drop'), {
    dataTransfer: { files: [bitmap(), bitmap()] },
  })
  // Calls the handlers directly, with an empty slice as for files from outside the page.
  session.view.someProp('handleDrop', drop =>
    drop(session.view, event as unknown as DragEvent, Slice.empty, false),
  )
  expect(session.view.state.doc.firstChild?.textContent).toBe(before)
  session.undo()
  expect(session.getValue()).toBe(`<p>${text.replace('|', '')}</p>`)
  session.destroy()
  await settled()
  // An answer can let the next picture start, so this goes on until no request is open.
  while (requests.length > 0) await answer({ id: 'ab', url: 'zelkora-attachment://n_1/ab.gif' })
})

describe('pictures in pasted HTML', () => {
  it('are stored three at a time; of those refused a link stays, and one message', async () => {
    const session = page('<p></p>')
    const web = [1, 2, 3].map(n => `<img src="https://example.org/${n}.png">`).join('')
    session.view.pasteHTML(
      `<p>текст</p>${web}<img src="data:image/gif;base64,${GIF}"><img src="http://a:b@c.org/">`,
      new Event('paste') as ClipboardEvent,
    )
    await settled()
    // Five pictures were pasted, and the other two have to wait.
    expect(requests.map(({ payload }) => payload.url)).toEqual([
      'https://example.org/1.png',
      'https://example.org/2.png',
      'https://example.org/3.png',
    ])
    // A refusal frees a place as well, and the picture with its data in the address is next.
    await answer({ refused: 'private-address' })
    expect(requests.map(({ channel }) => channel)).toContain('attachments:save')
    const stored = { id: 'ab', url: 'zelkora-attachment://n_1/ab.gif', width: 2, height: 1 }
    // Two from the web and the one with data are left. The one with a name and password in its
    // address never becomes a request.
    for (let left = 3; left > 0; left--) await answer(stored)

    const link = 'https://example.org/1.png'
    expect(session.getValue()).toContain(`<p><a href="${link}">${link}</a></p>`)
    // Four parts mean that the stored picture stands there three times.
    expect(session.getValue().split(STORED)).toHaveLength(4)
    expect(session.getValue()).not.toContain('pending')
    // The refused one and the one never asked for are counted together in a single message.
    expect(toasts()).toEqual(['Часть картинок не вставлена (2): некорректный адрес'])
  })

  it('blame no network when the disk is full', async () => {
    const session = page('<p></p>')
    const html = `<p>текст</p><img src="data:image/gif;base64,${GIF}">`
    session.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
    await settled()
    // The data was in the HTML, so only the storing can have failed, and the message has to say
    // that.
    await answer(new Error('The disk is full'))
    expect(toasts()).toEqual(['Часть картинок не вставлена (1): не удалось сохранить'])
  })
})

it('copies the pixels of a stored picture only', () => {
  const { view } = page(
    `<figure class="note-img-figure"><img ${STORED}></figure>` +
      '<figure class="note-img-figure"><img src="" data-pending-token="lost"></figure>',
  )
  // Works on a state of its own and leaves the view's selection alone. Each picture is 1 long, so
  // the second is at 1.
  const copied = (pos: number) =>
    copyableImageUrl(
      view.state.apply(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos))),
    )
  expect([copied(0), copied(1)]).toEqual(['zelkora-attachment://n_1/ab.gif', null])
})

it('says of a picture that is not here whether it may still come', async () => {
  const { view } = page(`<figure class="note-img-figure"><img ${STORED}></figure>`)
  const [image, frame] = [view.dom.querySelector('img'), view.dom.querySelector('.note-img-frame')]
  // The same picture fails twice. The whole text of the frame is compared, so a first message that
  // stayed would be noticed.
  for (const [isAwaited, text] of [
    [true, 'Картинка ещё не дошла с другого устройства'],
    [false, 'Файл картинки не найден'],
  ] as const) {
    image?.dispatchEvent(new Event('error'))
    requests.at(-1)?.answer(isAwaited)
    await settled()
    expect([frame?.textContent, image?.hidden]).toEqual([text, true])
  }
  // A picture that arrives late removes the message and is shown.
  image?.dispatchEvent(new Event('load'))
  expect([frame?.textContent, image?.hidden]).toEqual(['', false])
})

it('writes a caption into the page as it is typed, and takes back its words there', () => {
  const session = page(
    `<figure class="note-img-figure"><img ${STORED}><figcaption class="note-img-caption">Лес</figcaption></figure>`,
  )
  const caption = session.view.dom.querySelector('figcaption')
  // Each round stands for one stroke of typing. The last ends with a space, which stays as long as
  // the caption has the focus.
  for (const text of ['Лес з', 'Лес зи', 'Лес зим ']) {
    if (caption) caption.textContent = text
    caption?.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  expect(session.getValue()).toContain('>Лес зим </figcaption>')
  const undo = { key: 'z', code: 'KeyZ', ctrlKey: true, bubbles: true, cancelable: true }
  caption?.dispatchEvent(new KeyboardEvent('keydown', undo))
  // One undo takes back all three strokes, in the caption itself as well as in the page.
  expect(caption?.textContent).toBe('Лес')
  expect(session.getValue()).toContain('>Лес</figcaption>')
  const selectAll = { key: 'a', code: 'KeyA', ctrlKey: true, bubbles: true, cancelable: true }
  // False means that the default was prevented: the caption has handled the key itself.
  expect(caption?.dispatchEvent(new KeyboardEvent('keydown', selectAll))).toBe(false)
})

describe('the width', () => {
  // On a screen of scale 2, 1200 pixels are shown 600 wide, and 4000 would be 2000 but stop at the
  // page's 900. A ratio of 2.5 at zoom 1.25 is a scale of 2 again. Beside text half of 700 is the
  // limit, and 40 is the least.
  it.each([
    ['of a screenshot on a fine screen', pastedBitmapWidth(1200, displayScaleOf(2, 1), 900), 600],
    ['of one wider than the page', pastedBitmapWidth(4000, displayScaleOf(2, 1), 900), 900],
    ['on a zoomed page', pastedBitmapWidth(1200, displayScaleOf(2.5, 1.25), 900), 600],
    ['on a plain screen', pastedBitmapWidth(1200, displayScaleOf(1, 1), 900), null],
    ['when the screen is unknown', displayScaleOf(0, 1), 1],
    ['drawn too wide beside text', clampImageWidth(900, maxImageWidth('left', 700)), 350],
    ['drawn too narrow', clampImageWidth(3, maxImageWidth('inline', 700)), 40],
  ])('%s', (_name, width, expected) => expect(width).toBe(expected))
})

describe('the toolbar', () => {
  // Takes edges, not a size: the third and fourth numbers are the right and the bottom.
  const box = (left: number, top: number, right: number, bottom: number) => ({
    left,
    top,
    right,
    bottom,
  })
  // 800 by 600, and away from the window's corner, so that a place not reckoned from the host
  // would be noticed.
  const host = box(100, 50, 900, 650)
  // Above: 200 less the host's 50, the height of 32 and a gap of 8 gives 110. Below: 300 less 50
  // plus 8 gives 258. At the right edge: 880 less 100 less the toolbar's 400 gives 380.
  it.each([
    ['stands above the picture', box(200, 200, 500, 400), { left: 100, top: 110 }],
    ['below it where there is no room', box(200, 70, 500, 300), { left: 100, top: 258 }],
    ['at the top of one that fills the view', box(200, 40, 500, 700), { left: 100, top: 4 }],
    ['at the top when it has scrolled out', box(200, -300, 500, 20), { left: 100, top: 4 }],
    ['in line with its right edge', box(700, 200, 880, 400), { left: 380, top: 110 }],
  ])('%s', (_name, figure, place) =>
    expect(
      placeImageToolbar({ figure, host, visible: host, toolbar: { width: 400, height: 32 } }),
    ).toEqual(place),
  )
})
