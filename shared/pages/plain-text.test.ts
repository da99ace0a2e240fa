/*
 * Runs each piece of markup through both writers, once without marks and once with them. The body
 * counts as a document because the item is a note and its snapshot names no format.
 */
import { expect, it } from 'vitest'
import { bodyToComparedText, bodyToPlainText } from './plain-text'

const cells = (...texts: string[]) => texts.map(text => `<td><p>${text}</p></td>`).join('')
/**
 * The empty entry gives no line, and its mark must not pass on to the paragraph behind the list.
 */
const list =
  '<ul><li><p>хлеб</p><ul><li><p>ржаной</p></li></ul></li><li><p></p></li></ul><p>конец</p>'
const checklist =
  '<ul class="note-checklist"><li data-done="true"><input type="checkbox" checked="checked"><span>чай</span></li></ul>'
/**
 * The empty cell shows only between marks; the line break inside a cell becomes a space, so a row
 * stays one line.
 */
const table = `<table><tbody><tr>${cells('Олег', '', 'два<br>дня')}</tr><tr>${cells('Вера')}</tr></tbody></table>`
const pictures =
  '<figure class="note-image"><img src="a" data-attachment-id="a1" alt="сад.jpg"></figure><div class="note-diagram-embed" data-diagram-id="d1"><div></div></div>'

it.each([
  ['lists', list, 'хлеб\nржаной\nконец', '• хлеб\n  • ржаной\nконец'],
  ['checklists', checklist, '[x] чай', '[x] чай'],
  ['pictures', `<p>дом</p>${pictures}`, 'дом', 'дом\n▣ сад.jpg\n▣'],
  ['rows', table, 'Олег два дня\nВера', 'Олег │ │ два дня\nВера'],
])(
  'writes %s line by line, with their marks where they are compared',
  (_, body, plain, compared) => {
    const version = { item_type: 'note' as const, body, snapshot: {} }
    expect(bodyToPlainText(version)).toBe(plain)
    expect(bodyToComparedText(version)).toBe(compared)
  },
)
