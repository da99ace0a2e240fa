// Not by way of the whole editor: the start would load it.
import { escapeAttribute, escapeText } from '../../shared/editor/html-text'

// The longer blocks of a page, in short, as a page stores them.

// What is done begins with "+".
export function checklist(items: readonly string[]): string {
  const rows = items.map(item => {
    const isDone = item.startsWith('+ ')
    const checked = isDone ? ' checked="checked"' : ''
    const text = isDone ? item.slice(2) : item
    return `<li data-done="${isDone}"><input type="checkbox" contenteditable="false"${checked}><span>${text}</span></li>`
  })
  return `<ul class="note-checklist">${rows.join('')}</ul>`
}

// The first row names the columns.
export function table([head = [], ...rows]: readonly (readonly string[])[]): string {
  const row = (cells: readonly string[], start: string, end: string) =>
    `<tr>${cells.map(cell => `${start}<p>${cell || '<br>'}</p>${end}`).join('')}</tr>`
  const headStart = '<th class="note-table-header-cell note-table-header-cell--emphasis">'
  const body = rows.map(cells => row(cells, '<td>', '</td>')).join('')
  return `<table class="note-table" data-header-row="true"><tbody>${row(head, headStart, '</th>')}${body}</tbody></table>`
}

export function callout(kind: 'info' | 'warning' | 'tip', html: string): string {
  return `<div class="note-callout" data-kind="${kind}"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body">${html}</div></div>`
}

export function code(language: string, source: string): string {
  return `<div class="note-code-block note-code-${language}" data-lang="${language}" data-source="${escapeAttribute(source)}"><span class="note-code-source-store">${escapeText(source)}</span></div>`
}

// As wide as the text of a page. `name` is that of the diagram's item.
export function diagram(name: string, height: number): string {
  return `<div class="note-diagram-embed" data-diagram-id="[[id:${name}]]" data-height="${height}" data-width="672"><div class="note-diagram-embed-mount"></div></div>`
}
