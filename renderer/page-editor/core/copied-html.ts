import { type DOMOutputSpec, DOMSerializer, type Fragment, type Node } from 'prosemirror-model'
import { readCellValue } from '../../../shared/cells/cell-value'
import { textForSheets } from '../../../shared/cells/grouped-number'
import { textsIn } from '../../../shared/editor/foreign/lines'
import { comparedCode } from '../../../shared/editor/schema/html-block'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { TOTALS_CLASS } from '../../../shared/editor/schema/table-nodes'
import { withTotals } from '../../../shared/editor/written-totals'
import { DEFAULT_LOCALE, LOCALES, type Locale } from '../../../shared/settings/record'
import { KEPT_STYLE } from '../../../shared/text/kept-blanks'
import { numberSign } from '../../../shared/text/list-signs'
import { readCachedLocale } from '../../ui'
import { embedName } from './embed-name'

const ownForms = DOMSerializer.nodesFromSchema(zelkoraSchema)

const SIGN_CLASS = 'note-list-sign'
// Written for other programs alone, and left out where it is pasted here.
export const FOR_OTHERS = `.${SIGN_CLASS}, tbody ~ tfoot.${TOTALS_CLASS}`
const WITH_TOTALS = 'table[data-table-summary="true"]'

class CopiedHtml extends DOMSerializer {
  override serializeFragment(
    fragment: Fragment,
    options?: { document?: Document },
    target?: HTMLElement | DocumentFragment,
  ): HTMLElement | DocumentFragment {
    const copied = super.serializeFragment(fragment, options, target)
    // Without a target it is the whole text.
    if (!target) {
      for (const table of copied.querySelectorAll<HTMLTableElement>(WITH_TOTALS)) writeTotals(table)
      for (const list of copied.querySelectorAll<HTMLElement>('ol[data-letters]')) writeSigns(list)
      for (const cell of copied.querySelectorAll('td, th')) writeNumber(cell)
    }
    return copied
  }
}

function writeTotals(table: HTMLTableElement): void {
  const written = document.createElement('template')
  written.innerHTML = withTotals(table.outerHTML, shownLocale())
  const totals = written.content.querySelector('table')?.tFoot
  if (totals) table.append(totals)
}

function writeNumber(cell: Element): void {
  const [text, ...others] = textsIn(cell)
  const written = text?.nodeValue ?? ''
  const number = textForSheets(written, shownLocale())
  if (!text || others.length > 0 || number === written) return
  const part = document.createElement('span')
  part.dataset.written = written
  part.textContent = number
  text.parentNode?.replaceChild(part, text)
}

// Pasted here again, a number means the same in every language, unless it was changed elsewhere.
export function restoreNumbers(copied: Element): void {
  for (const part of copied.querySelectorAll<HTMLElement>('[data-written]')) {
    const { written = '' } = part.dataset
    const given = LOCALES.map(locale => withoutBlanks(textForSheets(written, locale)))
    if (given.includes(withoutBlanks(part.textContent))) part.textContent = written
  }
}

// Mail programs break lines at them.
function withoutBlanks(text: string): string {
  return text.replace(/\s/g, '')
}

function shownLocale(): Locale {
  return readCachedLocale() ?? DEFAULT_LOCALE
}

// HTML knows no Russian letters.
function writeSigns(list: HTMLElement): void {
  const { letters = '' } = list.dataset
  if (!/а/i.test(letters)) return
  list.style.listStyleType = 'none'
  const first = Number(list.getAttribute('start') ?? 1)
  for (const [at, item] of [...list.children].entries()) {
    const sign = list.ownerDocument.createElement('span')
    sign.className = SIGN_CLASS
    sign.textContent = `${numberSign(first + at, letters)} `
    item.querySelector('p')?.prepend(sign)
  }
}

// What is copied, for other programs: they would join the blanks and lines that are seen here, and know
// the letters of a list by `type` alone.
export const copiedHtml = new CopiedHtml(
  {
    ...ownForms,
    table_cell: copiedCell,
    table_header: copiedCell,
    // A text is its own form; the library's types don't say so.
    text: ({ text = '' }) =>
      /\t| {2}/.test(text)
        ? ['span', { style: KEPT_STYLE }, text]
        : (text as unknown as DOMOutputSpec),
    code_block: node => ['pre', ...partsOf(node)],
    html_block: node => [
      'div',
      ...partsOf(node),
      ...comparedCode(node.attrs.html).map(({ source }) => ['pre', source]),
    ],
    diagram_embed: namedEmbed,
    page_embed: namedEmbed,
    ordered_list: ({ attrs: { order, letters } }) => [
      'ol',
      {
        start: order === 1 ? null : String(order),
        type: /^[ai]/i.exec(letters)?.[0],
        'data-letters': letters,
      },
      0,
    ],
  },
  DOMSerializer.marksFromSchema(zelkoraSchema),
)

// Of its own form, all but the name of the element.
function partsOf(node: Node): readonly unknown[] {
  const form = ownForms[node.type.name]?.(node) ?? []
  return (form as readonly unknown[]).slice(1)
}

function namedEmbed(node: Node): DOMOutputSpec {
  const [attrs, mount] = partsOf(node) as [object, [string, object]]
  return ['div', attrs, [...mount, embedName(node)]]
}

const FIGURES = /^[+\d][\d\s()./-]*$/
// Longer ones are shown as "7,7E+11".
const LONG = /^\d{12,}$/
// Of "12.10", a flat or a price, Russian ones make a day.
const LIKE_DAY = /^\d{1,2}\.\d{1,2}$/

// Of "007", of an account's twenty digits and of "3-4" spreadsheets would make other numbers and days.
function copiedCell(cell: Node): DOMOutputSpec {
  const form = ownForms[cell.type.name]?.(cell) ?? ['td', 0]
  const text = cell.textContent.trim()
  if (!FIGURES.test(text)) return form
  const value = readCellValue(text, 'ru')
  const isMisread = LONG.test(text) || (shownLocale() === 'ru' && LIKE_DAY.test(text))
  if (value?.kind === 'day' || (value?.isWhole && !isMisread)) return form
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, form)
  // By the editor's own way a style loses what browsers don't know.
  const element = dom as Element
  const style = element.getAttribute('style')
  element.setAttribute('style', `${style ? `${style}; ` : ''}mso-number-format: '\\@'`)
  element.setAttribute('sdnum', '1033;0;@')
  return contentDOM ? { dom, contentDOM } : dom
}
