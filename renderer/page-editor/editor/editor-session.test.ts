// @vitest-environment jsdom
import { AllSelection, NodeSelection, Selection, TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import type { ItemSummary } from '../../../shared/records'
import { LOCALE_KEY } from '../../../shared/settings/first-frame'
import { useItemsStore } from '../../items'
import { giveText } from '../../workspace'
import * as commands from '../commands'
import { NOTE_CODE_LOOKS_TR } from '../core/transaction-metas'
import { moveBlockUp } from '../input/block-move'
import { copyActiveBlockLink } from '../links/block-links'
import {
  insertZelkoraLinkForItem,
  updateLinkAtPos,
  zelkoraLinkAttrsForItem,
} from '../links/link-ranges'
import { anchorTargetFromSelection } from '../navigation/anchor-reveal'
import { copyTableAs, exportTableXlsx } from '../tables/commands/table-actions'
import { setTextColor } from '../toolbar/formatting'
import type { EditorSession } from './editor-session'
import { collectNoteStats } from './note-stats'
import {
  type Cache,
  caretAt as caretIn,
  memoryCache,
  openPage,
  press as pressIn,
  type as typeIn,
} from './testing'

/**
 * Every report of the page last opened, in order. `open` puts a new array here, so `told[0]` is
 * the first report since then, and an empty array means that opening alone told nothing.
 */
const owner = { told: [] as string[] }
let session: EditorSession | undefined

/**
 * Leaves the session opened before as it is: a test that needs what a closing page hands to its
 * cache calls `destroy` first, and `afterEach` only closes the last one. Without a cache of its
 * own a page begins with an empty one. The id is the same each time, so `giveText('note-1', …)`
 * means whichever page is open.
 */
function open(value: string, cache: Cache = memoryCache()): EditorSession {
  owner.told = []
  session = openPage(value, {
    itemId: 'note-1',
    undoCache: cache,
    events: { onChange: html => owner.told.push(html) },
  })
  return session
}

/**
 * The clock is faked, so nothing that waits goes on by itself. Advancing it by 0 ms runs what is
 * due now and lets settled promises continue. Tests that open a page from `cache.restart()` await
 * this before they undo, redo or type on.
 */
const historyRead = () => vi.advanceTimersByTimeAsync(0)

/**
 * The default is looked up at each call, not once, so typing goes to the page opened last. `press`
 * and `caretAt` read `session` in the same way.
 */
const type = (text: string, editor = session) => typeIn(editor!, text)
const press = (key: string, modifiers?: KeyboardEventInit) => pressIn(session!, key, modifiers)
/**
 * The caret lands behind the given text: after `caretAt('конец')` a typed "!" makes "конец!".
 * Tests that need the place in front subtract the length of the text from the caret.
 */
const caretAt = (text: string) => caretIn(session!, text)

/**
 * Tests fold the section by `.replace('false', 'true')`, which changes the first "false" only.
 * That works because the attribute stands in front of the title and the text. The paragraph "б"
 * behind the section is somewhere else to go; tests that want the block alone cut it off again.
 */
const sectionNamed = (title: string) =>
  `<div class="note-section" data-collapsed="false"><div class="note-section-header"><span class="note-section-title">${title}</span></div><div class="note-section-body"><p>а</p></div></div><p>б</p>`
const pictureNamed = (caption: string) =>
  `<figure class="note-img-figure"><img src="zelkora-attachment://n_1/ab.gif" data-attachment-id="ab"><figcaption class="note-img-caption">${caption}</figcaption></figure><p>б</p>`

beforeEach(() => {
  // Has to come before a page is opened, so that whatever the page schedules waits until a test
  // moves the clock.
  vi.useFakeTimers()
  // jsdom has no layout.
  Element.prototype.scrollIntoView = () => {}
  Element.prototype.checkVisibility = () => false
})
afterEach(() => {
  // The page closes while the clock is still the faked one, so that timers it clears are looked
  // for where they were set. Only then does the real clock return.
  session?.destroy()
  session = undefined
  vi.useRealTimers()
})

describe('typing', () => {
  // Signs that become a block or a link, and others that stay what was typed: four hashes and
  // three backticks stay text. A link ends before the quote mark or the full stop behind it. The
  // blank typed last, as behind "»", isn't in the value, since a blank at the end of a line is
  // never stored.
  it.each([
    ['## План', '<h2>План</h2>'],
    ['- раз', '<ul><li><p>раз</p></li></ul>'],
    ['> слово', '<blockquote><p>слово</p></blockquote>'],
    ['#### нет', '<p>#### нет</p>'],
    ['it\'s "так"', '<p>it\'s "так"</p>'],
    ['(а)', '<p>(а)</p>'],
    ['```js', '<p>```js</p>'],
    ['«https://e.org/a» ', '<p>«<a href="https://e.org/a">https://e.org/a</a>»</p>'],
    ['см. https://e.org/a. да', '<p>см. <a href="https://e.org/a">https://e.org/a</a>. да</p>'],
  ])('%s', (text, html) => {
    open('')
    type(text)
    expect(session?.getValue()).toBe(html)
  })

  // In a cell the signs can be the beginning of a value, so the blank behind them doesn't decide
  // alone. What follows does: "- 5" and "- CHF 1500" stay text, "- раз" and "- USB-кабель" become
  // a list. The caret needs no placing, as a new page has it in its first text, here the cell.
  it.each([
    ['- 5', 'paragraph("- 5")'],
    ['> 100', 'paragraph("> 100")'],
    ['1. мая', 'paragraph("1. мая")'],
    ['# 12', 'paragraph("# 12")'],
    ['- CHF 1500', 'paragraph("- CHF 1500")'],
    ['- руб. 5', 'paragraph("- руб. 5")'],
    ['- USB-кабель', 'bullet_list(list_item(paragraph("USB-кабель")))'],
    ['- раз', 'bullet_list(list_item(paragraph("раз")))'],
    ['- [x] раз', 'checklist(checklist_item("раз"))'],
  ])('%s in a cell', (text, content) => {
    open('<table><tr><td></td></tr></table>')
    type(text)
    expect(session?.view.state.doc.toString()).toContain(`table_cell(${content})`)
  })

  // Enter in a filled item opens the next one, unticked; Enter in an empty one leaves the list. So
  // behind "билет" the first Enter makes an empty item, the second turns that into the paragraph
  // for "всё", and no empty item is left in the value.
  it.each(['[x] ', '- [x] '])('%s makes a ticked item, and Enter a paragraph', signs => {
    open('')
    type(`${signs}паспорт`)
    press('Enter')
    type('билет')
    press('Enter')
    press('Enter')
    type('всё')
    const value = session!.getValue()
    expect(value).toMatch(/^<ul class="note-checklist"><li data-done="true".*паспорт/)
    expect(value).toMatch(/data-done="false".*билет.*<p>всё<\/p>$/)
  })

  const keys: Record<string, string> = { '\n': 'Enter', '\t': 'Tab', '\b': 'Backspace' }
  // The text may bring tags of its own. In the case with "в" it closes and reopens the item twice,
  // which makes one list of three entries.
  const numbered = (text: string, start = '') => `<ol${start}><li><p>${text}</p></li></ol>`
  // A number makes a list of its own unless it goes on counting: after "1. а" and two Enters, "5.
  // б" begins a list at 5, while "2. б" becomes the second entry of the one above. With a
  // paragraph in between, "2. в" begins at 2. A date such as "12. мая" stays text.
  it.each([
    ['12. мая\n3. июня', '<p>12. мая</p><p>3. июня</p>'],
    ['1. а\n\n5. б', numbered('а') + numbered('б', ' start="5"')],
    ['1. а\n\nб\n2. в', `${numbered('а')}<p>б</p>${numbered('в', ' start="2"')}`],
    ['7.\tа', numbered('а', ' start="7"')],
    ['1. а\n\n2. б\nв', numbered('а</p></li><li><p>б</p></li><li><p>в')],
    // No closing sign that nobody typed is left.
    ["жаль ((\nthe '90s\n# а (\nб", "<p>жаль ((</p><p>the '90s</p><h1>а (</h1><p>б</p>"],
    ['((а)\nб', '<p>((а)</p><p>б</p>'],
    ['а((\b\b', '<p>а</p>'],
  ])('with keys in between: %j', (text, html) => {
    open('')
    // The group in the pattern keeps the separators in the result: "1. а\n\n5. б" gives "1. а",
    // "\n", "", "\n", "5. б". The empty part between two keys is typed as nothing.
    for (const part of text.split(/([\n\t\b])/)) {
      if (keys[part]) press(keys[part])
      else type(part)
    }
    expect(session?.getValue()).toBe(html)
  })

  // One press takes what the eye sees as one sign, though it is made of several code points: the
  // family goes whole, and of two flags in a row only the last. An accent depends on the
  // direction: Backspace takes just the mark off "ма́" and leaves "ма", while Delete takes the
  // letter along with its mark.
  it.each([
    ['Backspace', 'да👨‍👩‍👧‍👦', '', 'да'],
    ['Backspace', '🇷🇺🇫🇷', '', '🇷🇺'],
    ['Backspace', 'а1️⃣', '', 'а'],
    ['Backspace', 'ма\u0301', 'ма', 'мама'],
    ['Delete', 'м', 'а\u0301ма', 'мма'],
  ])('%s takes a picture or a letter whole: %s|%s', (key, before, behind, after) => {
    open(`<p>${before}${behind}</p>`)
    caretAt(before)
    press(key)
    expect(session?.getValue()).toBe(`<p>${after}</p>`)
  })

  const comparison =
    '<div class="note-code-compare"><div class="note-code-block" data-source="а"></div></div>'
  it.each(['<hr>', '<table><tr><td><p>а</p></td></tr></table>', comparison])(
    'selects a block before it deletes it, and never writes over it: %s',
    block => {
      open(`<p>до</p>${block}<p>после</p>`)
      caretAt('до')
      press('Delete')
      // A key still held down must not go on from selecting to deleting, so the repeated press
      // changes nothing, and only a press of its own removes the block.
      press('Delete', { repeat: true })
      expect(session?.view.state.selection).toBeInstanceOf(NodeSelection)
      press('Delete')
      expect(session?.getValue()).toBe('<p>до</p><p>после</p>')
      session?.undo()
      // After the undo the block is selected once more, this time followed by typing. A selected
      // node would normally give way to the letters; here they go to the beginning of the line
      // behind it, "и после", and the block stays.
      caretAt('до')
      press('Delete')
      type('и ')
      expect(session?.getValue()).toMatch(/^<p>до<\/p><(hr|table|div).*<p>и после<\/p>$/)
    },
  )

  // The mark belongs to the words, not to the line that was there first. With the caret in front
  // of "раздва", Enter leaves an empty line above, and the mark goes down with the text; in the
  // middle it stays with "раз", the part in front.
  it.each([
    ['at its beginning', '', '<p>!</p><p id>раздва</p>'],
    ['in its middle', 'раз', '<p id>раз!</p><p>два</p>'],
    ['at its end', 'два', '<p id>раздва!</p>'],
  ])('a link to a line leads to its text after Enter %s', (_place, behind, after) => {
    for (const [start, end] of [
      ['', ''],
      ['<ul><li>', '</li></ul>'],
    ]) {
      open(`${start}<p data-anchor-id="b1">раздва</p>${end}`)
      const { view } = session!
      if (behind) caretAt(behind)
      // Remembered before Enter, because the caret is put back to this place afterwards: the "!"
      // shows which of the two lines stands where the split was made.
      const { from } = view.state.selection
      press('Enter')
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from)))
      type('!')
      const value = session!.getValue().replace(' data-anchor-id="b1"', ' id')
      // List tags and empty paragraphs are dropped, so that the paragraph alone and the one in a
      // list can be compared with the same expected text.
      expect(value.replace(/<.?(ul|li)>|<p><br><.p>/g, '')).toBe(after)
      session!.destroy()
    }
  })

  it('ends a page behind its last line', () => {
    open('<p>а<br>б<br>в</p>')
    press('End', { ctrlKey: true })
    type('!')
    expect(session?.getValue()).toBe('<p>а<br>б<br>в!</p>')
  })

  it('begins a page at its text, not over its first picture', () => {
    open('<hr><p>а</p>')
    press('Home', { ctrlKey: true })
    type('б')
    expect(session?.getValue()).toBe('<hr><p>ба</p>')
  })

  it('moves a list item among its neighbours, and never a block out of its cell', () => {
    open('<ul><li><p>а</p></li><li><p>б</p></li></ul><table><tr><td><p>в</p></td></tr></table>')
    caretAt('б')
    const { view } = session!
    expect(moveBlockUp(view.state, view.dispatch)).toBe(true)
    expect(session?.getValue()).toContain('<ul><li><p>б</p></li><li><p>а</p></li></ul>')
    // Left to the library, the key would take hold of what stands beside the list or table.
    const before = session?.getValue()
    // By now "б" is the first of its list and "в" is alone in its cell, so neither has anywhere to
    // go. The command still answers true, which keeps the key from anyone after it, and the page
    // stays as it was.
    for (const letter of ['б', 'в']) {
      caretAt(letter)
      expect(moveBlockUp(view.state, view.dispatch)).toBe(true)
    }
    expect(session?.getValue()).toBe(before)
  })
})

describe('between two blocks nothing that was written is lost to', () => {
  const tasks = '<ul class="note-checklist"><li>б</li><li>в</li></ul>'
  const nested = '<ul><li><p>б</p><ul><li><p>в</p></li></ul></li></ul>'
  const columns =
    '<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col"><p>а</p></div></div></div>'

  // The "!" in the last column marks where the caret is after the key. In each case the text of
  // both blocks survives on lines of its own: "а\n!б\nв" means that Backspace has joined nothing
  // and the caret still stands before "б".
  it.each([
    ['Backspace before an item with items of its own', `<p>а</p>${nested}`, 'б', 'а\n!б\nв'],
    ['Backspace in a nested one', `<ul><li><p>а</p>${nested}</li></ul>`, 'б', 'а\n!б\nв'],
    ['Backspace behind columns', `${columns}<p>б</p>`, 'б', 'а\n!б'],
    ['Delete before tasks', `<p>а</p>${tasks}`, 'а', 'а!\nб\nв'],
    ['Delete before an item with items of its own', `<p>а</p>${nested}`, 'а', 'а!\nб\nв'],
  ])('%s', (name, before, letter, after) => {
    open(before)
    caretAt(letter)
    const { view } = session!
    // The name of the case chooses the key, so a new case has to begin with "Backspace" or
    // "Delete".
    const isBackspace = name.startsWith('Backspace')
    const { from } = view.state.selection
    if (isBackspace) {
      // `caretAt` has put the caret behind the letter. Backspace is to work across the border of
      // the block, so the caret goes one back, in front of the letter.
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from - 1)))
    }
    press(isBackspace ? 'Backspace' : 'Delete')
    type('!')
    // Blocks are joined by line breaks, and the empty lines at either end, such as an empty last
    // paragraph, are trimmed, so only the written text counts.
    expect(view.state.doc.textBetween(0, view.state.doc.content.size, '\n').trim()).toBe(after)
  })
})

describe('columns and sections keep their frame', () => {
  const cell = (text: string) => `<div class="note-layout-col"><p>${text}</p></div>`
  const columns = `<div class="note-layout"><div class="note-layout-row">${cell('аб')}${cell('вг')}</div></div>`
  const section = (isFolded: boolean) =>
    `<div class="note-section" data-collapsed="${isFolded}"><div class="note-section-header"><span class="note-section-title">Имя</span></div><div class="note-section-body"><p>аб</p></div></div>`
  // Shortens the names in the printed document: "layout_row" and "layout_column" lose all up to
  // the underscore, and "paragraph" shrinks to "p". Names outside the pattern, such as
  // "bullet_list", stay whole.
  const shape = (text: string) =>
    text.replace(/layout_row|layout_column|paragraph/g, name => name.replace(/^.*_|aragraph/, ''))

  // What is selected may begin in one frame and end in another; only the text between goes. From
  // "а" to "в" a typed "!" leaves "а!" in the first column and "г" in the second, not one joined
  // column. A page that would end with a frame has an empty paragraph behind it, hence the last
  // "p". Enter leaves a section from its only, empty line, but not from an empty line with text
  // below.
  it.each([
    ['!', columns, 'а', 'в', 'doc(layout(row(column(p("а!")), column(p("г")))), p)'],
    [
      'Delete',
      `<p>я</p>${columns}`,
      '',
      'а',
      'doc(p, layout(row(column(p("б")), column(p("вг")))), p)',
    ],
    [
      'Backspace',
      `${columns}<p>яю</p>`,
      'аб',
      'я',
      'doc(layout(row(column(p("аб")), column(p))), p("ю"))',
    ],
    ['Delete', `<p>я</p>${section(false)}`, 'я', 'я', 'doc(p("я"), section(p("аб")), p)'],
    ['Delete', `${section(false)}<p>яю</p>`, '<аб', 'я', 'doc(section(p("ю")), p)'],
    ['Enter', section(false).replace('аб', ''), '', '', 'doc(section(p), p, p)'],
    [
      'Enter',
      section(false).replace('<p>', '<p></p><p>'),
      '',
      '',
      'doc(section(p, p, p("аб")), p)',
    ],
    ['Delete', `<p></p>${section(false)}`, '', '', 'doc(section(p("аб")), p)'],
    ['Backspace', `${section(true)}<p>яю</p>`, '<яю', '<яю', 'doc(section(p("аб")), p("яю"))'],
  ])('%s', (key, html, from, to, after) => {
    open(html)
    const { view } = session!
    // Position 1 is inside a paragraph that begins the page, position 2 inside the first paragraph
    // of a section that begins it, which is what the cases with Enter need. A leading "<" asks for
    // the place in front of the text: for "<яю" the caret is found behind "яю" and then taken back
    // by 2.
    const placeOf = (text: string) => {
      if (!text) return key === 'Enter' ? 2 : 1
      caretAt(text.replace('<', ''))
      return view.state.selection.head - (text.startsWith('<') ? text.length - 1 : 0)
    }
    // Both places are found before anything is selected, since finding one moves the caret.
    const ends = [placeOf(from), placeOf(to)] as const
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, ...ends)))
    if (key === '!') type(key)
    else press(key)
    expect(shape(view.state.doc.toString())).toBe(after)
  })

  // Lines flow into the section at the caret, the last one joining the text there: "2" and "аб"
  // become "2аб". A list goes behind the section instead, which keeps its text.
  it.each([
    ['<p>1</p><p>2</p>', 'doc(section(p("1"), p("2аб")), p)'],
    [
      '<ul><li>1</li><li>2</li></ul>',
      'doc(section(p("аб")), bullet_list(list_item(p("1")), list_item(p("2"))), p)',
    ],
  ])('when %s is pasted into it', (html, after) => {
    // Given only the markup, `pasteHTML` makes a `ClipboardEvent` itself, and the test's window
    // has none. Other tests hand in an event of their own instead.
    vi.stubGlobal('ClipboardEvent', Event)
    open(section(false))
    const { view } = session!
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)))
    view.pasteHTML(html)
    expect(shape(view.state.doc.toString())).toBe(after)
    vi.unstubAllGlobals()
  })
})

describe('undo', () => {
  // The first undo takes back the block and leaves the signs as text. After that they must stay
  // text: neither the letter typed behind them nor the undo and redo of that letter makes a block
  // again, so the value ends as "# а" in a plain paragraph.
  it.each(['# ', '- ', '[] '])('gives back the signs that became a block: %s', signs => {
    open('')
    type(signs)
    expect(session?.view.state.doc.textContent).toBe('')
    session?.undo()
    type('а')
    session?.undo()
    session?.redo()
    expect(session?.getValue()).toBe(`<p>${signs}а</p>`)
  })

  it('goes back by words, and a moved caret begins a step', () => {
    open('<p></p>')
    type('раз два')
    session?.undo()
    expect(session?.getValue()).toBe('<p>раз</p>')
    session?.redo()
    expect(session?.getValue()).toBe('<p>раз два</p>')
    // Moving the caret closes the step before it. The "!" is therefore undone alone, and "раз
    // два", though typed and redone just before, stays whole.
    caretAt('раз')
    type('!')
    session?.undo()
    expect(session?.getValue()).toBe('<p>раз два</p>')
  })

  it('takes back a whole word that was typed over several lines', () => {
    open('<p>а</p><p>б</p>')
    const { doc, tr } = session!.view.state
    // Two paragraphs with a letter each are 6 long, so 1 to 5 reaches from in front of "а" to
    // behind "б". The first letter typed replaces all of that and the others only follow it, yet
    // one undo has to bring back both lines.
    session!.view.dispatch(tr.setSelection(TextSelection.create(doc, 1, doc.content.size - 1)))
    type('слово')
    session?.undo()
    expect(session?.getValue()).toBe('<p>а</p><p>б</p>')
  })

  it('takes back a box that was ticked by a key without the word typed before', () => {
    open('<ul class="note-checklist"><li data-done="false"><p>а</p></li></ul>')
    caretAt('а')
    type('б')
    const box = session!.view.dom.querySelector('input')
    // In a browser the space key on a box leads to a click. A key event made by a script has no
    // such effect, so the click is sent separately. The key comes first, as the editor sees it in
    // real use; neither may join the step of the letter typed before.
    box?.dispatchEvent(new KeyboardEvent('keypress', { charCode: 32, bubbles: true }))
    box?.click()
    expect(session?.getValue()).toContain('data-done="true"')
    session?.undo()
    expect(session?.getValue()).toMatch(/data-done="false".*аб/)
  })

  it('brings back all that a held key has deleted', () => {
    const { view } = open(`<p>${'а'.repeat(99)}</p>`)
    caretAt('а'.repeat(99))
    // Of the 90 events the first is a fresh press and the others are repeats, which leaves 9 of
    // the 99 letters. Two undos must be enough for all of them, instead of one for each letter.
    for (let held = 0; held < 90; held++) {
      view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace', repeat: held > 0 }))
    }
    expect(session?.getValue()).toBe(`<p>${'а'.repeat(9)}</p>`)
    session?.undo()
    session?.undo()
    expect(session?.getValue()).toBe(`<p>${'а'.repeat(99)}</p>`)
  })

  it('takes back a colour in one, however many were passed on the way to it', () => {
    open('<p>слово</p>')
    const { view } = session!
    commands.selectAll(view)
    // The last argument names the gesture. The three colours under "a" share one step, so the undo
    // of "b" leads to the last of them, "#300000", and the next undo leads straight to the plain
    // word; the two colours passed on the way never come back.
    for (const color of ['#100000', '#200000', '#300000']) setTextColor(view, color, 'a')
    setTextColor(view, '#000030', 'b')
    session?.undo()
    expect(session?.getValue()).toContain('#300000')
    session?.undo()
    expect(session?.getValue()).toBe('<p>слово</p>')
  })

  it('changes something with each step, also after a restart', async () => {
    const cache = memoryCache()
    open('<p>план</p>', cache)
    caretAt('план')
    type(' раз два ')
    press('Enter')
    press('Enter')
    type('- три')
    press('Enter')
    press('Enter')
    const value = session!.getValue()
    session?.destroy()

    open(value, cache.restart())
    await historyRead()
    // Collects the value after each undo and then after each redo. An entry equal to the one
    // before it would be a step that does nothing visible, such as one that only concerns an empty
    // line that is never stored. The last line expects to find none, not even where the direction
    // turns.
    const seen = [value]
    while (session?.undo()) seen.push(session.getValue())
    expect(seen.at(-1)).toBe('<p>план</p>')
    while (session?.redo()) seen.push(session.getValue())
    expect(seen.at(-1)).toBe(value)
    expect(seen.filter((html, step) => html === seen[step - 1])).toEqual([])
  })

  it('leaves the place alone that a link was copied to, also after a restart', async () => {
    useItemsStore.setState({ items: [{ id: 'note-1' } as ItemSummary] })
    let cache = memoryCache()
    // The value is read first, since the session can't be asked once it is closed; closing then
    // hands the history to the cache, and `cache.restart()` gives what is left of it for the next
    // run.
    const restart = async () => {
      const value = session!.getValue()
      session!.destroy()
      cache = cache.restart()
      open(value, cache)
      await historyRead()
    }
    open('<p>план</p><p>дом</p>', cache)
    caretAt('план')
    type(' раз')
    press('Enter')
    type('два')
    await restart()
    caretAt('дом')
    type(' три')
    for (const place of ['план', 'два', 'дом']) {
      caretAt(place)
      void copyActiveBlockLink(session!)
    }
    type('!')
    const linked = session!.getValue()
    // Three lines were marked: "план", "два" and "дом". The mark of "два" isn't needed below,
    // because that line was typed here and goes with the undo, while the other two were there from
    // the beginning and must keep theirs.
    const [plan, , house] = linked.match(/<p data-anchor-id="\w+">/g)!
    // Twice the same way, first in the open page, then after one more restart. All the undos take
    // the typed text but no mark, and all the redos lead back to exactly the same value, so an
    // address copied earlier still finds its line.
    for (const next of [restart, null]) {
      while (session!.undo());
      expect(session!.getValue()).toBe(`${plan}план</p>${house}дом</p>`)
      while (session!.redo());
      expect(session!.getValue()).toBe(linked)
      await next?.()
    }
  })

  it('leads forward again after a restart, though code got its language meanwhile', async () => {
    const cache = memoryCache()
    open('<div class="note-code-block" data-source="select 1"></div><p>план</p>', cache)
    caretAt('план')
    type(' раз два')
    const value = session!.getValue()
    session?.destroy()

    open(value, cache.restart())
    await historyRead()
    while (session?.undo());
    const { view } = session!
    // The block stands at the very beginning, hence position 0. The language arrives after
    // everything was undone and before it is redone, the moment at which a new change could cost
    // the steps that wait to be redone.
    const language = view.state.tr.setNodeAttribute(0, 'language', 'sql')
    view.dispatch(language.setMeta(NOTE_CODE_LOOKS_TR, true))
    while (session?.redo());
    // A block without a known language is stored as "plaintext". The typed words come back and the
    // new language stays, so the expected text is the earlier one with that word exchanged.
    expect(session?.getValue()).toBe(value.replaceAll('plaintext', 'sql'))
  })

  it.each([
    ['section', sectionNamed('Имя').replace('false', 'true')],
    ['block of code', '<div class="note-code-block" data-source="а" data-collapsed="true"></div>'],
  ])('leads forward again, though one has opened a folded %s meanwhile', (_name, fold) => {
    open(`${fold}<p>план</p>`)
    caretAt('план')
    type(' раз два')
    session?.undo()
    const { view } = session!
    // Sent as a plain transaction, with no meta that marks it as harmless. Opening a fold must be
    // recognised by what it changes, or the undone words could not be brought back.
    view.dispatch(view.state.tr.setNodeAttribute(0, 'collapsed', false))
    session?.redo()
    expect(session?.getValue()).toContain('<p>план раз два</p>')
  })

  it('is there after the tab was closed, and after a restart', async () => {
    const cache = memoryCache()
    open('<p>старое</p>', cache)
    caretAt('старое')
    type(' новое')
    const value = session!.getValue()
    session?.destroy()

    // The same cache stands for a tab closed and opened again: the history is there at once. The
    // second opening uses `cache.restart()` and has to wait for it to be read. The redo in between
    // gives back "новое", so both openings begin with the same text and the same step.
    open(value, cache)
    expect(session?.undo()).toBe(true)
    expect(session?.getValue()).toBe('<p>старое</p>')
    session?.redo()
    session?.destroy()

    open(value, cache.restart())
    await historyRead()
    expect(session?.undo()).toBe(true)
    expect(session?.getValue()).toBe('<p>старое</p>')
  })
})

it('writes its history out only after a change', () => {
  const cache = memoryCache()
  const writes = vi.spyOn(cache, 'setNoteHistoryFromStepLog')
  // One visit from opening to closing; the history is written at the latest on closing. Typing the
  // empty text is a visit without a change: the count stays at 1 and only goes to 2 with the "!"
  // of the third visit.
  const visit = (value: string, text: string) => {
    open(value, cache)
    type(text)
    const left = session!.getValue()
    session?.destroy()
    return left
  }
  const value = visit('<p>старое</p>', 'новое ')
  expect(writes).toHaveBeenCalledTimes(1)
  visit(value, '')
  expect(writes).toHaveBeenCalledTimes(1)
  visit(value, '!')
  expect(writes).toHaveBeenCalledTimes(2)
})

it('opens a page again as it was left, with the space typed last', () => {
  const cache = memoryCache()
  open('', cache)
  type('раз ')
  press('Enter')
  const value = session!.getValue()
  session?.destroy()

  open(value, cache)
  // The stored value holds "раз" without its blank. That "раз " can be found again shows that the
  // page came from the cache and not from the stored text alone.
  caretAt('раз ')
  type('два')
  expect(session?.getValue()).toBe('<p>раз два</p>')
  while (session?.undo());
  expect(session?.getValue()).toBe('')
})

it('opens a page again in the new row of a filtered table, before that fits', async () => {
  const cache = memoryCache()
  const rows = '<tr><th>x</th><th>y</th></tr><tr><td>аренда</td><td>нет</td></tr>'
  // One filter for each column: nothing for the first, "нет" for the second. Tab in the last cell
  // adds a row, and with "мол" in its first cell and nothing in the second that row doesn't fit
  // the filter. It has to stay visible while one writes in it, also after closing and opening.
  open(`<table data-table-filter="true" data-note-filters='["","нет"]'>${rows}</table>`, cache)
  caretAt('нет')
  press('Tab')
  type('мол')
  const value = session!.getValue()
  session?.destroy()

  open(value, cache)
  await historyRead()
  type('око')
  expect(session?.getValue()).toContain('молоко')
  // Whoever goes on elsewhere sees what the filter lets through.
  const hidden = () => session?.view.dom.querySelector('.note-table-row-hidden')?.textContent
  expect(hidden()).toBeUndefined()
  // Moving the caret out of the new row ends its exemption: a moment earlier no row was hidden,
  // now "молоко" is.
  caretAt('аренда')
  expect(hidden()).toBe('молоко')
})

it('leads back from a page that was read anew, without the space typed last', () => {
  const cache = memoryCache()
  open('<p>Май</p><p>Итоги</p>', cache)
  caretAt('Май')
  type(' ')
  caretAt('Ит')
  type('т')
  const value = session!.getValue()
  session?.destroy()

  // The paragraph added at the end makes this another text than the one that was left, so the page
  // is built from it and "Май" has lost its blank. Everything behind it stands one position
  // further to the front than when "т" was typed, and the undo must still take out that letter.
  open(`${value}<p></p>`, cache)
  session?.undo()
  expect(session?.getValue()).toBe('<p>Май</p><p>Итоги</p>')
})

const smallTable = '<table><tr><td><p>а</p></td><td><p>б</p></td></tr></table>'
it.each([
  ['a table', smallTable],
  ['a quote of nothing but a table', `<blockquote>${smallTable}</blockquote>`],
  ['a quote that begins with one', `<blockquote>${smallTable}<p><br></p></blockquote>`],
])('replaces the whole page, however often all of it was selected in %s', (_name, block) => {
  open(`${block}<p>конец</p>`)
  caretAt('а')
  // The first press takes the cell in which the caret stands, later ones take more, until the page
  // is selected. Pressing on after that must not make the selection smaller again, so the number
  // of presses is higher than a plain table needs.
  for (let times = 0; times < 4; times++) press('a', { ctrlKey: true })
  press('Delete')
  expect(session?.getValue()).toBe('')
})

// A look that only repeats the paper of the program it came from is dropped; one that was chosen,
// such as the red word, stays. A copy that carries `data-pm-slice` comes from a page and keeps
// even a dark grey, unless the paragraph itself has a style, which shows that it went through
// another editor. Words around copied cells come in as paragraphs before and after the table.
it.each([
  [
    'the paper of another program stays there',
    '<p style="color: rgb(32, 33, 36); font-size: 16px"><span style="background-color: white">раз</span> <span style="color: red">два</span></p>',
    /^<p>раз <span style="color: red">два<\/span><\/p>$/,
  ],
  [
    'a link looks like ours',
    '<p><a href="https://example.org/"><span style="color: #1155cc">раз</span></a></p>',
    /^<p><a href="https:\/\/example.org\/">раз<\/a><\/p>$/,
  ],
  [
    'a heading is as large as ours, and dark ink is ink',
    '<h2 style="color: rgb(23, 43, 77); font-size: 40px">раз</h2><p style="font-size: 16px">два три</p>',
    /^<h2>раз<\/h2><p>два три<\/p>$/,
  ],
  [
    'a copy from a page keeps its look',
    '<p data-pm-slice="0 0 []"><span style="font-size: 20px; color: #333333">раз</span></p>',
    /font-size: 20px.*раз|#333.*раз/,
  ],
  [
    'a copy that was copied once more in another editor has the look of its paper',
    '<p data-pm-slice="0 0 []" style="color: rgb(0, 0, 0); font-family: &quot;Times New Roman&quot;; font-size: medium">раз</p>',
    /^<p>раз<\/p>$/,
  ],
  [
    'words of a mail around cells that were copied into it',
    '<div>раз</div><table data-pm-slice="1 1 -2 []"><tr><td>1</td></tr></table><div>два</div>',
    /^<p>раз<\/p><table.*1.*<\/table><p>два<\/p>$/,
  ],
])('pasted: %s', (_name, html, expected) => {
  open('')
  // The test's window knows no event of this kind; all that is read of it is optional.
  session!.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
  expect(session?.getValue()).toMatch(expected)
})

it('copies numbers as they are seen, in the HTML of cells as spreadsheets read them, and takes them back', () => {
  onTestFinished(() => localStorage.clear())
  localStorage.setItem(LOCALE_KEY, 'en')
  const row = '<td><p>601 234 567</p></td><td><p><strong>\u22124,5 ₽</strong></p></td>'
  open(`<table class="note-table"><tbody><tr>${row}</tr></tbody></table>`)
  const { view } = session!
  const before = session!.getValue()
  // One copy, two forms. The plain text keeps the number as it is seen, "601 234 567". The markup
  // has it in the form of the chosen language, "601,234,567", and with an ordinary minus sign, so
  // that a spreadsheet reads a number.
  const { dom, text } = view.serializeForClipboard(view.state.doc.slice(0))
  expect(text).toBe('601 234 567\t\u22124,5 ₽')
  expect(dom.textContent).toBe('601,234,567-4.5 ₽')

  localStorage.setItem(LOCALE_KEY, 'ru')
  const paste = (html: string) => {
    // Selects the whole page first, so that each paste replaces what the last one left.
    view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)))
    view.pasteHTML(html, new Event('paste') as ClipboardEvent)
    return session!.getValue()
  }
  // Read back under another language, the untouched cells give exactly the text and the bold type
  // that were copied, not the form made for spreadsheets.
  expect(paste(dom.innerHTML)).toContain(before)
  // Changed in a mail, whose program breaks lines at blanks.
  const mail = dom.innerHTML.replace('567<', '568<').replace('5 ₽<', '5\n₽<')
  expect(paste(mail)).toContain(before.replace('601 234 567', '601,234,568'))
})

it('copies words from one task into another', () => {
  open('<ul class="note-checklist"><li>раз два</li><li>три-</li></ul>')
  caretAt('раз два')
  const { view } = session!
  const { head } = view.state.selection
  // The last three letters, "два", cut out together with the list and the item around them, as the
  // third argument asks. Pasted behind "три-", they must join that item as words instead of adding
  // one.
  const { dom } = view.serializeForClipboard(view.state.doc.slice(head - 3, head, true))
  caretAt('три-')
  view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  expect(view.state.doc.firstChild?.lastChild?.textContent).toBe('три-два')
})

// Each case moves a marked line by cutting and pasting: what to cut, where the cut ends (empty:
// with the words themselves), and the text in front of which it is pasted. The marks aaaa1, bbbb2
// and cccc3 must each end up with the words they began with.
it.each([
  ['a heading, cut up to the next one', 'Раз', 'Два', 'пусто', /id="aaaa1">Раз.*один<\/p><p>конец/],
  ['a line, cut by its words', 'три', '', 'пусто', /<p><br><\/p><p data-anchor-id="cccc3">три/],
  ['the line before which another comes', 'Раз', 'Два', 'три', /id="aaaa1">Раз.*id="cccc3">три/],
  ['a heading put in front of other words', 'Раз', '', 'один', /<p [^>]*aaaa1">Разодин/],
])('a link leads to its text wherever that was moved: %s', (_name, first, end, to, moved) => {
  const start =
    '<h2 data-anchor-id="aaaa1">Раз</h2><p>один</p><h2 data-anchor-id="bbbb2">Два</h2><p>два</p><p data-anchor-id="cccc3">три</p><p>пусто</p><p>конец</p>'
  open(start)
  const { view } = session!
  const select = (from: number, to: number) =>
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
  // Gives the position in front of a text, but moves the caret to find it. Selections are
  // therefore made only once all their ends are known.
  const before = (text: string) => {
    caretAt(text)
    return view.state.selection.head - text.length
  }
  select(before(first), end ? before(end) : before(first) + first.length)
  const { dom } = view.serializeForClipboard(view.state.selection.content())
  // Deletes as the library does for a cut, including the mark that tells the deletion apart from
  // any other.
  view.dispatch(view.state.tr.deleteSelection().setMeta('uiEvent', 'cut'))
  // Pasted into another page, the text is the only one with its name.
  expect(session!.getValue()).not.toMatch(/data-anchor-id="\w+">(<br>)?<\//)
  const place = before(to)
  // For "пусто" the word is selected and deleted first, so that the paste lands in an empty line;
  // elsewhere the range has no length and is only a caret in front of the word.
  select(place, place + (to === 'пусто' ? to.length : 0))
  if (to === 'пусто') view.dispatch(view.state.tr.deleteSelection())
  view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  const value = session!.getValue()
  expect(value).toMatch(moved)
  expect(value).toContain('data-anchor-id="bbbb2">Два')
  // Three marks, as in the beginning: none was lost on the way and none stands there twice.
  expect(value.match(/data-anchor-id/g)).toHaveLength(3)
  while (session!.canUndo()) session!.undo()
  expect(session!.getValue()).toBe(start)
})

it('a link leads to a line whatever style that gets', () => {
  open('<h2 data-anchor-id="aaaa1">Раз</h2>')
  commands.execParagraph(session!.view)
  expect(session?.getValue()).toBe('<p data-anchor-id="aaaa1">Раз</p>')
  const { dispatch, state } = session!.view
  // Position 1 is the beginning of the only line. The signs typed there make a heading of a line
  // that already has text, and the mark has by then passed from heading to paragraph and back to a
  // heading.
  dispatch(state.tr.setSelection(TextSelection.create(state.doc, 1)))
  type('# ')
  expect(session?.getValue()).toBe('<h1 data-anchor-id="aaaa1">Раз</h1>')
})

it.each([
  ['code', '<div class="note-code-block" data-source="в\n  г"></div>', 'в\n  г'],
  ['a section with its title', sectionNamed('Имя').replace('<p>б</p>', ''), 'Имя\n\nа'],
  ['the caption of a picture', pictureNamed('Лес').replace('<p>б</p>', ''), 'Лес'],
])('copies %s along with the text around it', (_name, block, text) => {
  open(`<p>а<br>б</p>${block}<p>д</p>`)
  const { view } = session!
  const whole = view.state.doc.slice(0, view.state.doc.content.size)
  // In plain text a blank line separates blocks, and a break inside a paragraph is a single line
  // break. The code keeps its indentation, and a title or caption stands as a block of its own.
  expect(view.serializeForClipboard(whole).text).toBe(`а\nб\n\n${text}\n\nд`)
})

it.each([
  ['code', '<div class="note-code-block" data-source="в\n  г"></div>', ['в\n  г']],
  [
    'two pieces of code side by side',
    '<div class="note-code-compare"><div class="note-code-block" data-source="в\n  г"></div><div class="note-code-block" data-source="д"></div></div>',
    ['в\n  г', 'д'],
  ],
])(
  'copies %s with its lines for other programs, and as it is for a page',
  (_name, block, texts) => {
    open(`<p>а</p>${block}<p>б</p>`)
    const { view } = session!
    const page = session!.getValue()
    const { dom } = view.serializeForClipboard(view.state.doc.slice(0))
    expect(Array.from(dom.querySelectorAll('pre'), pre => pre.textContent)).toEqual(texts)
    // A new, empty page, into which the copy of the first one goes. Other programs read the lines
    // in the `pre` elements; a page must get its own block back, with nothing doubled by that
    // second form.
    open('')
    session!.view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
    expect(session!.getValue()).toBe(page)
  },
)

it('copies lists with their numbers, dots and ticks, and words out of one entry without', () => {
  open(
    '<ol start="3"><li><p>а</p><ul><li><p>б</p></li></ul></li><li><p>в</p></li></ol>' +
      '<ul class="note-checklist"><li data-done="true">г</li><li>д</li></ul>',
  )
  const { view } = session!
  const textOf = (from: number, to: number) =>
    view.serializeForClipboard(view.state.doc.slice(from, to)).text
  expect(textOf(0, view.state.doc.content.size - 2)).toBe('3. а\n  - б\n4. в\n\n[x] г\n[ ] д')
  // Position 3 to 4 is the letter "а" inside the first entry, behind the openings of the list, the
  // entry and its paragraph. A piece from within one entry is only words, so it gets no "3." in
  // front.
  expect(textOf(3, 4)).toBe('а')
})

// The last two columns are the sign in plain text and the `type` in the markup. Cyrillic letters
// skip "ё" and "й", which is why 9 is "и" and 10 is "К". HTML has no such numbering, so there is
// no `type` and the sign is written into the entry itself. Latin 27 goes on after "z" as "aa".
it.each([
  ['a', 27, 'aa.', 'a'],
  ['а', 9, 'и)', null],
  ['А', 10, 'К)', null],
  ['i)', 14, 'xiv)', 'i'],
  ['I', 9, 'IX.', 'I'],
  ['1)', 2, '2)', null],
])('copies a list that counts by %s with its signs', (letters, start, sign, type) => {
  open(`<ol start="${start}" data-letters="${letters}"><li><p>б</p></li></ol>`)
  const { view } = session!
  const page = session!.getValue()
  const { dom, text } = view.serializeForClipboard(view.state.doc.slice(0))
  expect(text.trimEnd()).toBe(`${sign} б`)
  expect(dom.querySelector('ol')?.getAttribute('type')).toBe(type)
  if (/а/i.test(letters)) expect(dom.querySelector('li')?.textContent).toBe(`${sign} б`)
  open('')
  session!.view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  // The sign written into a Cyrillic entry is only for other programs: on the way back it isn't
  // taken for text, and the list has the same start and letters as before.
  expect(session!.getValue()).toBe(page)
})

it('copies totals and the names of drawings for other programs, and reads neither back', () => {
  const cells = ['Цена', '900', '100'].map(text => `<tr><td><p>${text}</p></td></tr>`).join('')
  open(
    `<table data-table-summary="true" data-note-aggs='["sum"]'>${cells}</table>` +
      '<div class="note-diagram-embed" data-diagram-id="d_1"></div><p>а</p>',
  )
  const { view } = session!
  const page = session!.getValue()
  const { dom } = view.serializeForClipboard(view.state.doc.slice(0))
  // The table has three rows, so index 3 is one added for the copy: 900 and 100 make 1 000, and
  // the word "Цена" isn't counted.
  expect(dom.querySelector('table')?.rows[3]?.textContent).toMatch(/^Σ 1\s000$/)
  expect(dom.querySelector('[data-diagram-id]')?.textContent).toBe('Схема: без заголовка')
  open('')
  session!.view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  expect(session!.getValue()).toBe(page)
})

it('copies figures that are no numbers as texts for spreadsheets', () => {
  const texts = [
    '007',
    '40817810099910004312',
    '+79001234567',
    '3-4',
    '12.10',
    '771234567890',
    '7',
    '1 200,50',
    '05.01.2026',
  ]
  open(`<table><tr>${texts.map(text => `<td>${text}</td>`).join('')}</tr></table>`)
  const { view } = session!
  const { dom } = view.serializeForClipboard(view.state.doc.slice(0))
  // A spreadsheet would read these as numbers or dates and lose something: the zeros of "007", the
  // last digits of a long account number, the zero of "12.10". Such cells get the text format. The
  // first six of the list need it; "7", "1 200,50" and the full date are left to be read as
  // values. The doubled backslashes end as a single one in the style.
  const marked = new DOMParser()
    .parseFromString(dom.innerHTML, 'text/html')
    .querySelectorAll(`td[style*="mso-number-format: '\\\\@'"]`)
  expect([...marked].map(cell => cell.textContent)).toEqual(texts.slice(0, 6))
})

it('copies no title with lines out of a section', () => {
  open(sectionNamed('Имя'))
  // The page begins inside the section, so the first press selects only the text of its body. The
  // copy of that is "а"; the title would come only with the section as a whole.
  press('a', { ctrlKey: true })
  const { view } = session!
  expect(view.serializeForClipboard(view.state.selection.content()).text).toBe('а')
})

it('counts the words of code, too', () => {
  const code = '<div class="note-code-block" data-source="let a&#10;"></div>'
  open(`<p>раз два</p>${code}<blockquote><p>три</p>${code}</blockquote>`)
  // Words: 2 in the first line, 2 in each of the two blocks of code and 1 in the quote, together
  // 7. Letters without blanks: 6 + 4 + 3 + 4 = 17. The line break at the end of the code counts as
  // nothing.
  expect(collectNoteStats(session!.view.state)).toMatchObject({ words: 7, charsNoSpaces: 17 })
})

describe('cells and the clipboard', () => {
  // The first row gets header cells, the others plain ones. The table begins the page, on which
  // `cellsOf` and the positions computed in the tests below rely.
  const openTable = (attrs: string, rows: readonly string[][]) => {
    const lines = rows.map((row, at) => {
      const tag = at === 0 ? 'th' : 'td'
      return `<tr>${row.map(cell => `<${tag}>${cell}</${tag}>`).join('')}</tr>`
    })
    open(`<table ${attrs}>${lines.join('')}</table>`)
  }
  const cellsOf = () => {
    const { doc } = session!.view.state
    return doc.firstChild!.children.map(row => row.children.map(({ textContent }) => textContent))
  }

  // The six cells are joined by commas, so empty ones at the end show as commas with nothing
  // behind. Tab from "a" leads to "b", which the 9 replaces: "a,9,c,d,,". Enter goes down from a
  // selected cell, so that case presses Ctrl+A first and ends in "d".
  it.each([
    ['Tab', 'a', 'a,9,c,d,,'],
    ['Shift+Tab', 'c', 'a,9,c,d,,'],
    ['Enter', 'a', 'a,b,c,9,,'],
    ['Tab', 'd', 'a,b,c,d,9,'],
  ])('Ctrl+A means the cell that %s led to from "%s"', (key, from, cells) => {
    openTable('', [
      ['a', 'b', 'c'],
      ['d', '', ''],
    ])
    caretAt(from)
    if (key === 'Enter') press('a', { ctrlKey: true })
    press(key.replace('Shift+', ''), { shiftKey: key.startsWith('Shift') })
    press('a', { ctrlKey: true })
    type('9')
    expect(String(cellsOf())).toBe(cells)
    press('a', { ctrlKey: true })
    press('a', { ctrlKey: true })
    expect(session!.view.state.selection).toBeInstanceOf(AllSelection)
  })

  it('adds up selected cells as the others of their columns tell', () => {
    openTable('', [
      ['1', '1.250'],
      ['2', '2.300'],
      ['3', '2.400,50'],
    ])
    const { doc, tr } = session!.view.state
    const [first, second] = doc.firstChild!.children
    // A position in front of the last cell to select: 2 is in front of the first cell of the
    // table, the size of the first row leads to the same place in the second row, and the size of
    // one cell leads on to the next.
    const last = 2 + first!.nodeSize + second!.firstChild!.nodeSize
    session!.view.dispatch(tr.setSelection(CellSelection.create(doc, 2, last)))
    // Alone, "1.250" could be a little over one. The cell "2.400,50" further down, which isn't
    // selected, shows that the dot separates thousands, so the sum is 1 + 1250 + 2 + 2300 = 3553.
    expect(collectNoteStats(session!.view.state)).toMatchObject({ numericSum: '3\u00a0553' })
  })

  it('cuts the rows that are shown, as a grid, and puts it back into them', () => {
    openTable(`data-table-filter="true" data-note-filters='["раз|7"]'`, [
      ['раз', '1'],
      ['нет', '100'],
      ['7', '3<br>4'],
    ])
    const { view } = session!
    const { doc, tr } = view.state
    const table = doc.firstChild!
    // In front of the last cell: two positions from the end of the table are the closings of table
    // and row, and before them stands the cell itself.
    const last = table.nodeSize - 2 - table.lastChild!.lastChild!.nodeSize
    view.dispatch(tr.setSelection(CellSelection.create(doc, 2, last)))
    // The hidden row with 100 doesn't count, and "3" over "4" is no number. That leaves 1 and 7,
    // two numbers with the sum 8.
    expect(collectNoteStats(view.state)).toMatchObject({ numericCount: 2, numericSum: '8' })
    const data = new Map<string, string>()
    const clipboardData = { clearData: () => data.clear(), setData: data.set.bind(data) }
    view.dom.dispatchEvent(Object.assign(new Event('cut', { cancelable: true }), { clipboardData }))
    expect(data.get('text/plain')).toBe('раз\t1\r\n7\t3 4')
    expect(data.get('text/html')).not.toContain('100')
    // Only the rows that were shown are emptied. What the filter hides was neither in the copy nor
    // selected for the eye, so it has to stay.
    expect(cellsOf()).toEqual([
      ['', ''],
      ['нет', '100'],
      ['', ''],
    ])
    // They stay, though they don't fit any more.
    const html = data.get('text/html') ?? ''
    view.pasteHTML(html, { clipboardData: { getData: () => html } } as unknown as ClipboardEvent)
    expect(cellsOf()).toEqual([
      ['раз', '1'],
      ['нет', '100'],
      ['7', '34'],
    ])
  })

  // Who takes a copy for the whole table may delete the other.
  it.each([
    ['copy', 'xда', null],
    ['cut', 'xнетда', '["!нет"]'],
  ])('a filtered table goes to another page by "%s"', (kind, text, filters) => {
    openTable(`data-table-filter="true" data-note-filters='["!нет"]'`, [['x'], ['нет'], ['да']])
    const { view } = session!
    view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)))
    const data = new Map<string, string>()
    const clipboardData = { clearData() {}, setData: data.set.bind(data) }
    view.dom.dispatchEvent(Object.assign(new Event(kind, { cancelable: true }), { clipboardData }))
    // The first page is only the source; what was put on the clipboard is opened as a page of its
    // own. After a copy the table has just the rows that were shown and no filter. After a cut
    // nothing remains behind, so the hidden row "нет" and the filter go along.
    const { firstChild } = open(data.get('text/html') ?? '').view.state.doc
    expect([firstChild?.textContent, firstChild?.attrs.filters]).toEqual([text, filters])
  })

  it('a filtered table goes to other programs as it is shown', async () => {
    openTable(`data-table-filter="true" data-note-filters='["!2.400"]'`, [
      ['x'],
      ['2.400,50'],
      ['1.250'],
    ])
    const writeText = vi.fn()
    const invoke = vi.fn()
    vi.stubGlobal('navigator', { clipboard: { writeText } })
    vi.stubGlobal('api', { invoke })
    await copyTableAs(session!, 'csv', 0)
    await exportTableXlsx(session!, 0)
    vi.unstubAllGlobals()
    // The hidden row is left out of both forms, but it still explains the others: "2.400,50" shows
    // that the dot marks thousands. The file for spreadsheets therefore gets the number 1250 with
    // a format, while the text form keeps "1.250" as it stands.
    expect(writeText).toHaveBeenCalledWith('x\r\n1.250')
    const rows = [['x'], [{ value: 1250, format: '#,##0' }]]
    expect(invoke.mock.lastCall?.[1].sheets).toEqual([{ name: 'x', rows, merges: [] }])
  })

  it.each([
    ['from a spreadsheet', '<table><tr><td>1</td></tr><tr><td>2</td></tr></table>', '1', '2'],
    [
      'from a page',
      '<table data-pm-slice="1 1 -2 []"><tr><td>1</td></tr><tr><td>2</td></tr></table>',
      '1',
      '2',
    ],
    ['one value', '<p data-pm-slice="1 1 []">1</p>', '1', '1'],
    ['one cell from a spreadsheet', '<table><tr><td>1</td></tr></table>', '1', '1'],
  ])('pastes only into rows that are shown: %s', (_name, html, first, last) => {
    openTable(`data-table-filter="true" data-note-filters='["!нет"]'`, [
      ['раз', ''],
      ['нет', 'важно'],
      ['три', ''],
    ])
    const { view } = session!
    const { doc, tr } = view.state
    const table = doc.firstChild!
    // From the second cell of the first row to the last cell of the table, which is the whole
    // second column, the hidden row included. Two values go to the first and third row in turn, a
    // single one into both, and "важно" in the hidden row is never overwritten.
    const [from, to] = [2 + table.firstChild!.firstChild!.nodeSize, table.nodeSize - 2]
    const cells = CellSelection.create(doc, from, to - table.lastChild!.lastChild!.nodeSize)
    view.dispatch(tr.setSelection(cells))
    const clipboardData = { getData: (type: string) => (type === 'text/html' ? html : '') }
    view.pasteHTML(html, { clipboardData } as unknown as ClipboardEvent)
    expect(cellsOf()).toEqual([
      ['раз', first],
      ['нет', 'важно'],
      ['три', last],
    ])
  })

  it('has them selected again after an undo', () => {
    openTable('', [
      ['а', 'б'],
      ['в', 'г'],
    ])
    const { view } = session!
    const cells = CellSelection.create(view.state.doc, 2, 2 + view.state.doc.nodeAt(2)!.nodeSize)
    view.dispatch(view.state.tr.setSelection(cells))
    press('Delete')
    expect(cellsOf()).toEqual([
      ['', ''],
      ['в', 'г'],
    ])
    session!.undo()
    expect(cellsOf()[0]).toEqual(['а', 'б'])
    // Compared by what they describe, since the undo makes a new selection object.
    expect(view.state.selection.toJSON()).toEqual(cells.toJSON())
  })

  it('leaves the cell below lines that end with a break', () => {
    openTable('', [['а'], ['б'], ['в']])
    caretAt('а')
    const paste = (text: string) =>
      session!.view.pasteText(text, {
        clipboardData: { getData: (type: string) => (type === 'text/plain' ? text : '') },
      } as unknown as ClipboardEvent)
    // A break at the end of a copied line doesn't lead into the next cell. Two lines pasted where
    // there already is text stay together in that cell as well, so after both pastes it holds
    // "а123" and the cells below are as they were.
    paste('1\r\n')
    expect(cellsOf()).toEqual([['а1'], ['б'], ['в']])
    paste('2\r\n3\r\n')
    expect(cellsOf()).toEqual([['а123'], ['б'], ['в']])
  })

  it.each([
    ['from a spreadsheet', '<table><tr><td>1</td></tr></table>'],
    ['from a page', '<table data-pm-slice="1 1 -2 []"><tr><td><p>1</p></td></tr></table>'],
  ])('writes a single value at the caret: %s', (_name, html) => {
    openTable('', [['а', 'б']])
    caretAt('а')
    session!.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
    expect(cellsOf()).toEqual([['а1', 'б']])
  })

  it('spreads lines over cells only where these are empty', () => {
    openTable('', [[''], [''], ['в'], ['']])
    const { view } = session!
    const paste = () => view.pasteText('1\n2', new Event('paste') as ClipboardEvent)
    paste()
    expect(cellsOf()).toEqual([['1'], ['2'], ['в'], ['']])
    session!.undo()
    // An empty cell with its row takes 6 positions, so 8 is at the start of the second row. Below
    // it stands "в", which the second line would overwrite; both lines therefore stay in the one
    // cell, which reads "12".
    view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(8))))
    paste()
    expect(cellsOf()).toEqual([[''], ['12'], ['в'], ['']])
  })
})

it('types on behind the link that selected words became', () => {
  const { view } = open('<p>see the plan here</p>')
  // "plan" begins at position 9 and ends at 13. The title that replaces it has nine letters and
  // ends at 18, which is the range selected further down. The "!" typed in between stays when the
  // text of the link is exchanged, so it was written behind the link and not into it.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 9, 13)))
  const page = {
    id: 'n_1',
    type: 'note',
    title: 'Flat plan',
    slug: 'plan',
    project_id: 'p',
  } as const
  insertZelkoraLinkForItem(view, page)
  type('!')
  expect(view.state.doc.textContent).toBe('see the Flat plan! here')
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 9, 18)))
  updateLinkAtPos(view, 9, zelkoraLinkAttrsForItem(page), 'Plan')
  type('?')
  expect(view.state.doc.textContent).toBe('see the Plan?! here')
})

it('types on behind a pasted block of code', () => {
  open('')
  session!.view.pasteHTML('<pre>а\n  б</pre>', new Event('paste') as ClipboardEvent)
  type('в')
  expect(session?.getValue()).toMatch(/^<div class="note-code-block .*<p>в<\/p>$/s)
})

describe('the owner and its text', () => {
  it('is not answered by a late echo', () => {
    open('<p>а</p>')
    caretAt('а')
    type('бв')
    // Two letters give two reports, "аб" and then "абв". The first comes back after the second was
    // already made: it is the page's own older text and must not undo the last letter.
    const [first = '', second = ''] = owner.told
    session?.showValue(first)
    expect(session?.getValue()).toBe(second)
    session?.showValue(second)
    expect(session?.getValue()).toBe(second)
  })

  it('can bring another text; the caret stays on its word', () => {
    open('<p>начало</p><p>конец</p>')
    caretAt('конец')
    session?.showValue('<p>новое начало</p><p>ещё</p><p>конец</p>')
    type('!')
    expect(session?.getValue()).toBe('<p>новое начало</p><p>ещё</p><p>конец!</p>')
    // This text takes a line away above the caret and adds words behind it in the same line. The
    // next "!" still comes directly after "конец!".
    session?.showValue('<p>новое начало</p><p>конец! и начало</p>')
    type('!')
    expect(session?.getValue()).toBe('<p>новое начало</p><p>конец!! и начало</p>')
  })

  it('comes between a press and the next letter; the caret stays where the press has put it', () => {
    open('<p>начало</p><p>конец</p>')
    const { view } = session!
    // Focus and the selection of the window only work for elements that are in the document, which
    // a page opened by the test isn't yet.
    document.body.append(view.dom)
    view.focus()
    caretAt('начало')
    // The editor hears of it a moment later.
    getSelection()!.collapse(view.dom.lastElementChild!.firstChild, 5)
    session!.showValue('<p>начало</p><p>ещё</p><p>конец</p>')
    type('!')
    expect(session!.getValue()).toBe('<p>начало</p><p>ещё</p><p>конец!</p>')
  })

  it('can bring a task above the one whose box has the focus, which stays there', () => {
    const tasks = (...names: string[]) =>
      `<ul class="note-checklist">${names.map(name => `<li data-done="false"><input type="checkbox" contenteditable="false"><span>${name}</span></li>`).join('')}</ul>`
    open(tasks('раз', 'два'))
    document.body.append(session!.view.dom)
    caretAt('раз')
    press('Enter')
    type('ещё')
    // The caret of the page rests in "ещё", while the focus is on the box of "раз". If boxes were
    // reused by their order, the focus would end up on that of "чужое", which takes the first
    // place.
    session!.view.dom.querySelector('input')!.focus()
    session!.showValue(tasks('чужое', 'раз', 'ещё', 'два'))
    expect(document.activeElement!.closest('li')!.textContent).toBe('раз')
  })

  it('stays where a press has put the caret when the light of an undo goes out in that moment', () => {
    open('<p>начало</p><p>конец</p>')
    const { view } = session!
    caretAt('начало')
    type('!')
    // The editor hears of it a moment later.
    setTimeout(() => getSelection()!.collapse(view.dom.lastElementChild!.firstChild, 5), 1000)
    // Timers due at the same moment run in the order in which they were set. The move of the caret
    // was scheduled first, so when the light goes out the window already has the new place and the
    // editor still knows only the old one.
    session!.undo()
    document.body.append(view.dom)
    view.focus()
    vi.advanceTimersByTime(1000)
    type('!')
    expect(session!.getValue()).toBe('<p>начало</p><p>конец!</p>')
  })

  it('stays where a press has put the caret when something arrives in that moment', () => {
    open('<p>начало</p><p>конец</p>')
    const { view } = session!
    document.body.append(view.dom)
    view.focus()
    caretAt('начало')
    // Tells the editor that the mouse has begun to select. What arrives next is a change from
    // within the page, not a text from the owner, and it too must leave the caret at the end of
    // "конец".
    view.dom.dispatchEvent(new Event('selectstart'))
    // The editor hears of it a moment later.
    getSelection()!.collapse(view.dom.lastElementChild!.firstChild, 5)
    view.dispatch(view.state.tr.insert(0, view.state.schema.node('horizontal_rule')))
    type('!')
    expect(session!.getValue()).toBe('<hr><p>начало</p><p>конец!</p>')
  })

  it.each(['раз', 'два', 'три'])('can move %j, in which somebody goes on', word => {
    open('<p>раз</p><p>два</p><p>три</p>')
    caretAt(word)
    type(' ')
    // All three lines change places, and the text shown has no blank behind the word, since that
    // isn't stored. The caret must go along with its line and the blank must stay: the next letter
    // gives "раз и", not "рази".
    session!.showValue('<p>три</p><p>раз</p><p>два</p>')
    type('и')
    session!.showValue(`<p>два</p><p>три</p><p>раз</p>`.replace(word, `${word} и`))
    type('!')
    expect(session!.getValue()).toBe('<p>два</p><p>три</p><p>раз</p>'.replace(word, `${word} и!`))
  })

  // In lines that say the same, and in empty ones.
  it.each([
    ['counts the rows of the table', 'data-table-summary="true"', ['а|+', 'б|', 'в|+', 'г|']],
    [
      'filters the row out',
      'data-table-filter="true" data-note-filters="[&quot;а&quot;]"',
      ['а|+', 'б|', 'в|+', 'г|'],
    ],
    [
      'sorts the table',
      'data-table-sort="true" data-sort-col="0" data-sort-dir="desc"',
      ['г|', 'в|+', 'б|', 'а|+'],
    ],
    ['ticks others and sorts the table', '', ['г|+', 'в|+', 'б|', 'а|']],
  ])('leaves the caret in its cell when somebody %s', (_name, looks, rows) => {
    const tableOf = (attributes: string, lines: string[]) => {
      const cells = (line: string) => line.split('|').map(text => `<td><p>${text}</p></td>`)
      const body = lines.map(line => `<tr>${cells(line).join('')}</tr>`)
      const head = '<tr><th><p>Имя</p></th><th><p>Был</p></th></tr>'
      return `<table class="note-table" ${attributes} data-header-row="true"><tbody>${head}${body.join('')}</tbody></table>`
    }
    // "б" has an empty second cell, "в" one with a "+", so the caret is tried in a cell like
    // several others and in one that can't be told apart by its text.
    for (const name of ['б', 'в']) {
      open(tableOf('', ['а|+', 'б|', 'в|+', 'г|']))
      caretAt(name)
      press('Tab')
      const { view } = session!
      // Leaves a bare caret at the end of the cell to which Tab led, so that the "!" is added to a
      // "+" and doesn't replace it.
      view.dispatch(view.state.tr.setSelection(Selection.near(view.state.selection.$to, -1)))
      session!.showValue(tableOf(looks, rows))
      type('!')
      const row = [...view.dom.querySelectorAll('tr')].find(({ textContent }) =>
        textContent.startsWith(name),
      )
      expect(row?.textContent).toMatch(/^.\+?!$/)
      // The filter lets only "а" through, but the row in which one writes stays visible.
      expect(row?.className).not.toContain('hidden')
      session!.undo()
      expect(row?.textContent).toMatch(/^.\+?$/)
      session!.destroy()
    }
  })

  it('leaves what was written in a table to be undone when somebody counts its rows', () => {
    const tableOf = (looks: string, text: string) =>
      `<table class="note-table"${looks}><tbody><tr><td><p>${text}</p></td></tr></tbody></table><p>я</p>`
    open(tableOf('', 'а'))
    caretAt('я')
    type('!')
    caretAt('а')
    type('б')
    session!.undo()
    session!.showValue(tableOf(' data-table-summary="true"', 'а').replace('я', 'я!'))
    // The letter was undone before the frame of the table changed. It must still be possible to
    // bring it back into the same cell, and afterwards both own steps are undone, while the
    // summary that came from outside stays.
    session!.redo()
    expect(session!.view.dom.querySelector('td')?.textContent).toBe('аб')
    session!.undo()
    session!.undo()
    expect(session!.getValue()).toBe(tableOf(' data-table-summary="true"', 'а'))
    expect(session!.canUndo()).toBe(false)
  })

  it('leaves a section open in which one stands, and folds it once one has left', () => {
    const page = (isFolded: boolean, text = 'а') =>
      sectionNamed('Альт') +
      sectionNamed('Бас').replace('false', String(isFolded)).replace('<p>а', `<p>${text}`)
    open(page(false))
    const { view } = session!
    const { doc, tr } = view.state
    // Five from the end: 3 for the last paragraph "б", 1 for the end of the section and 1 for the
    // end of the line in it. That is behind the "а" of the second section.
    view.dispatch(tr.setSelection(TextSelection.create(doc, doc.content.size - 5)))
    session!.showValue(page(true))
    // Those who have folded it hear nothing before something is written there.
    expect(owner.told).toEqual([])
    type('!')
    // The section stayed open here, and that is told only along with the first letter written in
    // it. The next text folds it again, and now it is accepted because the caret has moved to the
    // end of the page.
    expect(owner.told.at(-1)).toBe(page(false, 'а!'))
    view.dispatch(view.state.tr.setSelection(TextSelection.atEnd(view.state.doc)))
    session!.showValue(page(true, 'а!'))
    expect(session!.getValue()).toBe(page(true, 'а!'))
  })

  // `|`: where the next letter goes.
  it.each([
    ['last line of a section', sectionNamed('Имя').replace('а</p>', 'а|</p><p>вон</p>')],
    ['first line of a section', sectionNamed('Имя').replace('<p>а', '<p>вон</p><p>|а')],
    ['last item of a list', '<ul><li><p>а|</p></li><li><p>вон</p></li></ul><p>б</p>'],
    [
      'line above a table',
      '<p>а|</p><p>вон</p><table class="note-table"><tbody><tr><td><p>б</p></td></tr></tbody></table><p>в</p>',
    ],
    ['line between two', '<p>а</p><p>вон</p><p>|б</p>'],
  ])('can take away the %s while one stands in it', (_name, page) => {
    // The entry of the list is tried first, so that it goes as a whole and leaves no empty one.
    // The caret moves to the start of the next line within the same frame; where there is none, or
    // a table follows, it moves to the end of the line before.
    const now = page.replace(/<li><p>вон<\/p><\/li>|<p>вон<\/p>/, '')
    open(page.replace('|', ''))
    caretAt('вон')
    session!.showValue(now.replace('|', ''))
    type('!')
    expect(session!.getValue()).toBe(now.replace('|', '!'))
  })

  it.each([
    ['title of a section', '.note-section-title', sectionNamed],
    ['caption of a picture', 'figcaption', pictureNamed],
  ])(
    'brings another %s, or takes it back, though the caret rests in it',
    (_name, selector, withName) => {
      open(withName('Старое'))
      document.body.append(session!.view.dom)
      const field = session!.view.dom.querySelector<HTMLElement>(selector)!
      // Here nothing can be written into by itself.
      field.tabIndex = 0
      field.focus()
      session!.showValue(withName('Новое'))
      // Leaving the field is the moment at which it could write its old text back. The timers run
      // as well, so nothing that was put off can do so later.
      field.blur()
      vi.runOnlyPendingTimers()
      expect(field.textContent).toBe('Новое')
      expect(session!.getValue()).toContain('Новое')

      field.focus()
      // Stands for typing into the field: the text is set and the event reports it. The focus
      // stays there during the undo, which has to change what the field shows all the same.
      field.textContent = 'Новое!'
      field.dispatchEvent(new InputEvent('input', { bubbles: true }))
      session!.undo()
      expect(field.textContent).toBe('Новое')
    },
  )

  it('redraws nothing but what it changed, and leaves the own steps to be undone', () => {
    open('<p>начало</p><p>середина</p><p>конец</p>')
    caretAt('конец')
    type('!')
    session!.view.dispatch(
      session!.view.state.tr.setSelection(TextSelection.create(session!.view.state.doc, 1)),
    )
    type('Моё ')
    const last = session!.view.dom.lastElementChild
    session!.showValue('<p>Моё начало</p><p>чужая середина</p><p>ещё</p><p>конец!</p>')
    // The same element, not only one that looks alike: a line that didn't change isn't drawn
    // again.
    expect(session!.view.dom.lastElementChild).toBe(last)
    session!.undo()
    expect(session!.getValue()).toBe('<p>начало</p><p>чужая середина</p><p>ещё</p><p>конец!</p>')
    session!.undo()
    expect(session!.getValue()).toBe('<p>начало</p><p>чужая середина</p><p>ещё</p><p>конец</p>')
    expect(session!.canUndo()).toBe(false)
    session!.redo()
    session!.redo()
    expect(session!.getValue()).toBe(
      '<p>Моё начало</p><p>чужая середина</p><p>ещё</p><p>конец!</p>',
    )
  })

  it.each(['while the page is open', 'after a restart', 'while the program is closed'])(
    'leaves what was undone to be done again: %s',
    async moment => {
      const cache = memoryCache()
      open('<p>начало</p><p>середина</p><p>конец</p>', cache)
      for (const line of ['начало', 'конец', 'середина']) {
        caretAt(line)
        type('!')
      }
      session!.undo()
      session!.undo()
      const now = '<p>чужое</p><p>начало!</p><p>середина</p><p>и ещё</p><p>конец</p>'
      if (moment !== 'while the page is open') {
        // The two closed cases differ in when the other text arrives. After a restart the page
        // opens as it was left and gets the new text later; in the other case it opens with the
        // new text at once, and the history has to fit itself to that.
        const left = session!.getValue()
        session!.destroy()
        open(moment === 'after a restart' ? left : now, cache.restart())
      }
      session!.showValue(now)
      await historyRead()
      session!.undo()
      expect(session!.canUndo()).toBe(false)
      // By now all three signs are undone. Their places have moved twice through texts from
      // outside, and still each redo finds the line for which it was made.
      session!.showValue('<p>начало</p><p>моя середина</p><p>конец</p>')
      for (let times = 0; times < 3; times++) session!.redo()
      expect(session!.getValue()).toBe('<p>начало!</p><p>моя середина!</p><p>конец!</p>')
      for (let times = 0; times < 3; times++) session!.undo()
      expect(session!.getValue()).toBe('<p>начало</p><p>моя середина</p><p>конец</p>')
    },
  )

  it('can bring one that the user has accepted, which is undone before his own steps', () => {
    open('<p>начало</p><p>конец</p>')
    caretAt('конец')
    type('!')
    const written = '<p>новое начало</p><p>ещё</p><p>конец!</p><p>и всё</p>'
    // Announced before it is shown, as a text that the user has accepted. Unlike other texts from
    // outside it becomes a step of the history, and the first undo takes all of it back at once
    // and tells the owner.
    giveText('note-1', written, 'accepted')
    session!.showValue(written)
    session!.undo()
    expect(session!.getValue()).toBe('<p>начало</p><p>конец!</p>')
    expect(owner.told.at(-1)).toBe('<p>начало</p><p>конец!</p>')
    session!.undo()
    expect(session!.getValue()).toBe('<p>начало</p><p>конец</p>')
    session!.redo()
    session!.redo()
    expect(session!.getValue()).toBe(written)
  })

  it('leaves the caret and the own steps between two changes of its own', () => {
    open('<p>начало</p><ul><li><p>моё дело</p></li></ul><p>конец</p>')
    caretAt('моё')
    type('!')
    session!.showValue(
      '<p>новое начало</p><ul><li><p>важное моё! и общее дело</p></li><li><p>ещё</p></li></ul><p>в конец</p>',
    )
    type('!')
    const written =
      '<p>новое начало</p><ul><li><p>важное моё!! и общее дело</p></li><li><p>ещё</p></li></ul><p>в конец</p>'
    expect(session!.getValue()).toBe(written)
    session!.undo()
    session!.undo()
    // Both signs were typed by the user, one before and one after the text from outside. They go,
    // and the words added in the same line on both sides of them stay.
    expect(session!.getValue()).toBe(written.replace('!!', ''))
  })

  it('leaves the caret in its words when a name is another one everywhere', () => {
    const page = (name: string, more = '') =>
      Array.from(
        { length: 60 },
        (_, at) => `<p>${name} платит ${at}${at === 40 ? more : ''}</p>`,
      ).join('')
    // Sixty lines with another name are more than the 50 changes that `stagesBetween` gives out
    // one by one; beyond that they come as one stage made of parts. The caret must be taken
    // through each of the parts to stay behind "платит 40".
    open(page('ООО «Берег»'))
    caretAt('платит 40')
    session!.showValue(page('АО «Южный порт»'))
    type(' раз')
    expect(session!.getValue()).toBe(page('АО «Южный порт»', ' раз'))
  })

  it('takes neither the blank nor the empty line in which somebody goes on', () => {
    open('<p>начало</p><p>моё</p>')
    caretAt('моё')
    type(' ')
    session!.showValue('<p>новое начало</p><p>моё</p><p>ещё</p>')
    type('дело')
    expect(session!.getValue()).toBe('<p>новое начало</p><p>моё дело</p><p>ещё</p>')
    caretAt('ещё')
    press('Enter')
    // The empty line that Enter made isn't part of this text, which ends with another line
    // instead. The empty line is kept below that one, and typing goes on there.
    session!.showValue('<p>начало</p><p>моё дело</p><p>ещё</p><p>чужое</p>')
    type('конец')
    expect(session!.getValue()).toBe(
      '<p>начало</p><p>моё дело</p><p>ещё</p><p>чужое</p><p>конец</p>',
    )
  })

  it('ends the history where it wrote in the same place', () => {
    open('<p>а</p><p>б</p>')
    caretAt('а')
    type('в')
    caretAt('б')
    type('г')
    session!.showValue('<p>авчужое</p><p>бг</p>')
    session!.undo()
    session!.undo()
    // The "г" can be undone, as nobody touched its place. The "в" can't, because the other text
    // was written directly behind it, so the second undo changes nothing.
    expect(session!.getValue()).toBe('<p>авчужое</p><p>б</p>')
  })

  it('hears of typing in a long page after a pause, and before anything else', () => {
    // 250 paragraphs of 200 words each: long enough for typing to be told only after a pause.
    open(`<p>а</p>${`<p>${'слово '.repeat(200)}</p>`.repeat(250)}`)
    caretAt('а')
    type('б')
    expect(owner.told).toEqual([])
    vi.advanceTimersByTime(300)
    expect(owner.told).toHaveLength(1)
    type('в')
    commands.toggleBulletList(session!.view)
    // The command doesn't wait. First comes the letter that was still held back, as `told[1]` with
    // "абв", and then the list, so the owner never gets the changes out of order.
    expect(owner.told).toHaveLength(3)
    expect(owner.told[1]).toMatch(/^<p>абв/)
  })

  it('gets the last letters when the page closes', () => {
    open(`<p>а</p>${`<p>${'слово '.repeat(200)}</p>`.repeat(250)}`)
    caretAt('а')
    type('б')
    session?.destroy()
    expect(owner.told[0]).toMatch(/^<p>аб/)
  })
})

// The library makes the columns of a table equally wide after any change, an undo too.
it('redoes what was undone, though a plugin added to the undo', () => {
  open('<table><tr><td data-colwidth="200"><p>а</p></td></tr><tr><td><p>б</p></td></tr></table>')
  for (const word of ['раз ', 'два ']) {
    // The caret goes behind "б" each time, so the second word lands in front of the first: "бдва
    // раз". One undo leaves "браз", and two leave "б".
    caretAt('б')
    type(word)
  }
  const written = session!.getValue()
  for (const times of [1, 2]) {
    for (let time = 0; time < times; time++) session!.undo()
    expect(session!.getValue()).toContain(times === 1 ? '<p>браз</p>' : '<p>б</p>')
    for (let time = 0; time < times; time++) session!.redo()
    expect(session!.getValue()).toBe(written)
  }
})

// Whatever one does: the page stays a valid document, what it tells is what it shows, and
// undo leads back to where it began, also after a restart, and leaves what others wrote meanwhile.
// Few enough edits for all of them to be kept.
const SEEDS = Array.from({ length: 30 }, (_, at) => at + 1)
it.each(SEEDS)('survives anything (seed %i)', async seed => {
  let state = seed * 7919
  // The same seed gives the same turns, so a run that fails can be repeated by its number. Each
  // call steps the state on: seed 1 begins at 7919 and goes to 382258049. The product stays far
  // below the range in which whole numbers are exact.
  const random = (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
  const start =
    '<h1>План</h1><p>раз <strong>два</strong></p><ul><li><p>а</p></li><li><p>б</p></li></ul><hr><p>конец</p>'
  // What a link was copied to keeps its mark.
  const unmarked = () => session?.getValue().replace(/ data-anchor-id="\w+"/g, '')
  useItemsStore.setState({ items: [{ id: 'note-1' } as ItemSummary] })
  const cache = memoryCache()
  open(start, cache)
  const { view } = session!
  const blocks = Object.values(session!.blockActions())
  let edits = 0
  for (let turn = 0; turn < 24; turn++) {
    const size = view.state.doc.content.size
    // In one of four turns there is a second end and something is selected; otherwise it is a bare
    // caret.
    const [a, b] = [random(size), random(4) === 0 ? random(size) : null]
    const { doc } = view.state
    const $a = doc.resolve(a)
    // A random position is often between blocks, where no caret can be. `between` looks for text
    // nearby, so every turn begins with a selection that can exist.
    view.dispatch(view.state.tr.setSelection(TextSelection.between($a, doc.resolve(b ?? a))))
    const before = view.state.doc
    // Five of the thirteen type something, seven are keys and commands, and the last tosses
    // between undo and redo.
    const what = random(13)
    if (what < 5) type(['слово', '- ', '1. ', '"x"', '/'][what]!)
    else if (what === 5) press('Enter')
    else if (what === 6) press('Backspace')
    else if (what === 7) press('Tab')
    else if (what === 8) press('ArrowUp', { altKey: true })
    else if (what === 9) press('d', { ctrlKey: true })
    else if (what === 10) blocks[random(blocks.length)]?.()
    else if (what === 11) void copyActiveBlockLink(session!)
    else if (random(2)) session?.undo()
    else session?.redo()
    if (!before.eq(view.state.doc)) edits += 1
    view.state.doc.check()
    // Checked at each turn, not only at the end, so that a failure points to the action that
    // caused it. As long as nothing was told, the page must still be what it was opened with.
    expect(owner.told.at(-1) ?? start).toBe(canonicalizeNoteDocForPersist(view.state.doc))
  }
  // A run in which hardly anything changed would prove nothing.
  expect(edits).toBeGreaterThan(5)
  // The last turns may have left steps undone. They are redone first, so that `end` is the far end
  // of the history and the way back covers all of it.
  while (session?.redo());
  const end = view.state.doc
  while (session?.undo());
  expect(unmarked()).toBe(start)
  while (session?.redo());
  expect(view.state.doc.eq(end)).toBe(true)

  const left = session!.getValue()
  session!.destroy()
  // Once with the text as it was left, once with a line that others put above it. With that line
  // only its survival is checked after all the undos; after all the redos the whole text must be
  // there in both cases.
  for (const theirs of ['', '<p>чужое</p>']) {
    open(theirs + left, cache.restart())
    await historyRead()
    while (session?.undo());
    expect(unmarked()).toContain(theirs || start)
    while (session?.redo());
    expect(session?.getValue()).toBe(theirs + left)
    session?.destroy()
  }
})

it.each([
  ['after blanks at the end', '<p>one</p>', ' two\t', '<p>one two\t!</p><p>next</p>'],
  ['after a space at the end', '<p>one</p>', ' two ', '<p>one two !</p><p>next</p>'],
])('goes on where one was in a page that was stored, %s', async (_name, first, typed, expected) => {
  const cache = memoryCache()
  const { view } = open(`${first}<p>next</p>`, cache)
  // Position 4 is behind "one". The blanks typed at the end of the line aren't in the stored text,
  // yet the "!" comes behind them after the restart, so they and the caret were kept with the
  // history.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)))
  type(typed)
  const stored = session!.getValue()
  session!.destroy()
  open(stored, cache.restart())
  await historyRead()
  type('!')
  expect(session!.getValue().replace(/<\/?span[^>]*>/g, '')).toBe(expected)
})

it.each([
  ['раз', '<p>раз</p><p>два</p>'],
  ['раз\n', '<p>раз</p><p><br></p><p>два</p>'],
  ['- раз\n', '<ul><li><p>раз</p></li></ul><p>два</p>'],
])('goes on in the empty line behind %j, which is never stored', async (lines, expected) => {
  const cache = memoryCache()
  open('', cache)
  // Each part is typed and followed by Enter, so "раз\n" means two presses and two empty lines, of
  // which "два" fills the second. In the list the second Enter leaves it, so "два" becomes a
  // paragraph.
  for (const line of lines.split('\n')) {
    type(line)
    press('Enter')
  }
  const stored = session!.getValue()
  session!.destroy()
  open(stored, cache.restart())
  await historyRead()
  // Bringing back the empty line changes nothing that is stored, so the owner hears nothing of it.
  expect(owner.told).toEqual([])
  expect(session!.canUndo()).toBe(true)
  type('два')
  expect(session!.getValue()).toBe(expected)
  session!.undo()
  expect(session!.getValue()).toBe(stored)
})

it('takes a slash for a word when others have put the caret behind it', async () => {
  const cache = memoryCache()
  open('<p>/</p>', cache)
  caretAt('/')
  session!.destroy()
  open('<p>/</p>', cache.restart())
  await historyRead()
  // The caret stands behind the slash, but it was put there by opening the page and by a text from
  // outside, not by typing. Enter must therefore begin a new line and not choose from a menu.
  session!.showValue('<p>б</p><p>/</p>')
  press('Enter')
  type('раз')
  expect(session!.getValue()).toBe('<p>б</p><p>/</p><p>раз</p>')
})

it('takes a lone slash in a cell for a value, and Tab goes on to the next cell', () => {
  open('<table><tr><td></td><td></td></tr></table>')
  type('/')
  press('Tab')
  type('12')
  expect(session!.view.state.doc.toString()).toContain(
    'table_cell(paragraph("/")), table_cell(paragraph("12"))',
  )
})

it('takes a slash for a word when one has gone elsewhere from its menu', () => {
  open('<p></p>')
  type('/')
  // The window as a whole still has the focus when the editor loses it, so somebody went to
  // another part of the program. The answer is set for one call only.
  vi.spyOn(document, 'hasFocus').mockReturnValueOnce(true)
  session!.view.dom.dispatchEvent(new FocusEvent('blur'))
  press('Enter')
  type('раз')
  expect(session!.getValue()).toBe('<p>/</p><p>раз</p>')
})

describe('a page that somebody else changed while it was closed', () => {
  const left = '<p>первая строка</p><p>вторая строка</p><p>третья</p>'
  // "|" is where the next letter comes.
  it.each([
    ['above', 'вторая', '<p>новое</p><p>первая</p><p>вторая| строка</p><p>третья</p>', true],
    [
      'in the word itself',
      'вторая',
      '<p>первая строка</p><p>вторая1| строка</p><p>третья</p>',
      true,
    ],
    ['by taking the line away', 'вторая', '<p>первая строка|</p><p>третья</p>', true],
    ['elsewhere, the caret in a word', 'втор', '<p>новое</p><p>втор|ая строка</p>', true],
    ['before the restart', 'вторая', '<p>первая достопримечательность|</p>', false],
    [
      'above, before the restart',
      'вторая',
      '<p>новое</p><p>первая строка</p><p>вторая| строка</p><p>третья</p>',
      false,
    ],
    ['nowhere, before the restart', 'втор', '<p>первая строка</p><p>втор|ая строка</p>', false],
  ])('%s, splits no word', async (_name, caret, now, isSameRun) => {
    const cache = memoryCache()
    open(left, cache)
    caretAt(caret)
    session!.destroy()
    // The same cache stands for the page being closed while the program runs, the restarted one
    // for a new run. Where the caret's word is still there, even in the middle as in "втор", the
    // caret keeps its place in it. Where the word has changed, it goes behind the whole word, as
    // in "вторая1".
    open(now.replace('|', ''), isSameRun ? cache : cache.restart())
    await historyRead()
    type('!')
    expect(session!.getValue()).toBe(now.replace('|', '!'))
  })
})

it('takes back what was deleted beside a line that came from outside', () => {
  const list = (...items: string[]) =>
    `<ul class="note-checklist">${items.map(item => `<li data-done="false"><input type="checkbox" contenteditable="false"><span>${item}</span></li>`).join('')}</ul>`
  open(`<p>до</p>${list('раз', 'два')}<p>после</p>`)
  const { view } = session!
  const { doc, tr } = view.state
  // 6 to 11 reaches from the start of "раз" into the next entry, so the deletion joins both and
  // one entry is left. The line from outside then comes directly above the list, and the undo must
  // rebuild the entry inside the list, not beside that line.
  view.dispatch(tr.setSelection(TextSelection.create(doc, 6, 11)).deleteSelection())
  session!.showValue(`<p>до</p><p>извне</p>${list('два')}<p>после</p>`)
  session!.undo()
  expect(session!.getValue()).toBe(`<p>до</p><p>извне</p>${list('раз', 'два')}<p>после</p>`)
  session!.redo()
  expect(session!.getValue()).toBe(`<p>до</p><p>извне</p>${list('два')}<p>после</p>`)
})

it('brings back nothing that stands there again', () => {
  const page = '<p>раз</p><p>два</p><p>три</p>'
  open(page)
  const deleteLine = () => {
    const { doc, tr } = session!.view.state
    session!.view.dispatch(tr.setSelection(TextSelection.create(doc, 6, 11)).deleteSelection())
  }
  deleteLine()
  // The text from outside already contains the line that was deleted here. Undoing the deletion as
  // well would put "два" there twice, so the undo leaves the page as it is.
  session!.showValue(page)
  session!.undo()
  expect(session!.getValue()).toBe(page)

  caretAt('три')
  type('!')
  // Announced as an older text that was restored. After it neither undo nor redo is possible,
  // unlike after an accepted text.
  giveText('note-1', page, 'restored')
  session!.showValue(page)
  expect([session!.canUndo(), session!.canRedo()]).toEqual([false, false])
})

it.each([
  ['title of a section', '.note-section-title', sectionNamed, '<p>!а'],
  ['caption of a picture', 'figcaption', pictureNamed, '<p>!б'],
])('Tab leads on from the %s into the text', (_name, selector, withName, after) => {
  const { view } = open(withName('Имя'))
  caretAt('б')
  for (const shiftKey of [true, false]) {
    const tab = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, cancelable: true })
    // `dispatchEvent` answers false when the key was taken, which keeps the browser from moving
    // the focus itself. Both directions are tried, and the letter typed after the plain Tab must
    // be the first of the text that follows.
    expect(view.dom.querySelector(selector)?.dispatchEvent(tab)).toBe(false)
    type('!')
  }
  expect(session?.getValue()).toContain(after)
})

it.each([
  ['.cm-content', 'code_block'],
  ['.note-img-caption', 'image_figure'],
  ['.note-section-title', 'section'],
  ['.note-page-embed-mount', 'page_embed'],
])('does what its tools are asked for beside %s while the caret is there', (place, block) => {
  const { view } = open(
    '<p>до</p><div class="note-code-block" data-source="x = 1"></div><p>1</p>' +
      `${pictureNamed('Лес')}${sectionNamed('Дом')}` +
      '<div class="note-page-embed" data-page-id="n_1"></div><p>5</p>',
  )
  caretAt('до')
  // The caret of the page itself stays behind "до"; only these events say that somebody is in the
  // block's own field.
  for (const event of ['focusin', 'focus']) {
    view.dom.querySelector(place)?.dispatchEvent(new FocusEvent(event))
  }
  // What is written in a block changes the page, too.
  view.dispatch(view.state.tr.insertText('!', 1))
  expect(anchorTargetFromSelection(view.state)?.node.type.name).toBe(block)
  commands.execHeading(view, 1)
  commands.insertParagraphBreak(view)
  // The first line must not have become a heading, though the page's caret is there, and the rule
  // must stand directly behind the block that was in use.
  const kinds = view.state.doc.children.map(({ type }) => type.name)
  expect(kinds).not.toContain('heading')
  expect(kinds[kinds.indexOf('horizontal_rule') - 1]).toBe(block)
})

it.each([
  [
    'a column',
    '<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">',
    '</div><div class="note-layout-col"><p>рядом</p></div></div></div>',
  ],
  ['a point', '<ul><li><p>раз</p>', '</li><li><p>рядом</p></li></ul>'],
])('stays beside code in %s when a tool is undone, others write or it was left', async (...of) => {
  const [, start, end] = of
  const block = '<div class="note-code-block" data-source="x = 1"></div>'
  const cache = memoryCache()
  const { view } = open(`<p>до</p>${start}${block}${end}<p>конец</p>`, cache)
  view.dom.querySelector('.cm-content')?.dispatchEvent(new FocusEvent('focus'))
  const before = session!.getValue()
  commands.toggleOrderedList(view)
  // A list can't be made of code, and the line "до", in which the page's own caret had been, must
  // not become one either.
  expect(session!.getValue()).toBe(before)
  commands.insertParagraphBreak(view)
  session!.undo()
  expect(session!.getValue()).toBe(before)
  session!.showValue(before.replace('до', 'до и'))
  const now = session!.getValue()
  // Without a position the text goes where the selection is. It makes a paragraph behind the code
  // and before "рядом", so the place was still inside the column or entry after an undo and a text
  // from outside.
  view.dispatch(view.state.tr.insertText('!'))
  expect(session!.getValue()).toMatch(/x = 1.*<p>!<\/p>.*рядом/)
  session!.undo()
  session!.destroy()
  open(now, cache.restart())
  await historyRead()
  session!.view.dispatch(session!.view.state.tr.insertText('?'))
  expect(session!.getValue()).toMatch(/x = 1.*<p>\?<\/p>.*рядом/)
})

it('takes back what was typed in code, and leaves what came there from outside', () => {
  const code = (source: string) =>
    `<div class="note-code-block note-code-plaintext" data-lang="plaintext" data-source="${source}"><span class="note-code-source-store">${source}</span></div><p>конец</p>`
  open(code('раз\nдва\nтри'))
  const { view } = session!
  // Changes the text of the code as typing in its editor would. The text from outside then adds to
  // the third line, and the undo must take back the change in the first line only, instead of
  // setting the whole text to what it was.
  view.dispatch(view.state.tr.setNodeAttribute(0, 'source', 'раз и\nдва\nтри'))
  session!.showValue(code('раз и\nдва\nтри и'))
  expect(session!.canUndo()).toBe(true)
  session!.undo()
  expect(session!.getValue()).toBe(code('раз\nдва\nтри и'))
  session!.redo()
  expect(session!.getValue()).toBe(code('раз и\nдва\nтри и'))
})
