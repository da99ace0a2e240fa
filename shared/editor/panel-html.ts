import type { Item } from '../records'
import { escapeAttribute, escapeText } from './html-text'

interface PanelFile {
  id: string
  name: string
  kind: 'copy' | 'link'
  mime?: string
  hash?: string | null
}

// What an item has besides its text, in the forms of a page: whoever gets an export of it sees no
// panel. What the text shows already is left out.
export function panelHtml(
  body: string,
  checklist: Item['checklist'] = [],
  files: readonly PanelFile[] = [],
): string {
  const entries = checklist.map(({ done, text }) => {
    const box = `<input type="checkbox" contenteditable="false"${done ? ' checked="checked"' : ''}>`
    return `<li data-done="${done}">${box}<span>${escapeText(text)}</span></li>`
  })
  const list = entries.length > 0 ? `<ul class="note-checklist">${entries.join('')}</ul>` : ''
  const beside = files.filter(
    ({ hash, id }) => !body.includes(id) && !(hash && body.includes(hash)),
  )
  return list + beside.map(fileChipHtml).join('')
}

// As the page's own schema writes it.
export function fileChipHtml({ id, name, mime = '', kind }: Omit<PanelFile, 'hash'>): string {
  const attributes = [
    ['class', 'note-file-chip'],
    ['data-file-id', id],
    ['data-filename', name],
    ['data-mime', mime],
    ...(kind === 'link' ? [['data-kind', kind]] : []),
  ].map(([attribute, value = '']) => ` ${attribute}="${escapeAttribute(value)}"`)
  const label = `<span class="note-file-chip-name">${escapeText(name)}</span>`
  return `<div${attributes.join('')}>${label}</div>`
}
