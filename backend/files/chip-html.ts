/*
 * Builds the HTML of a file chip, with its data in attributes and its name as the label, each
 * escaped for its place.
 */
import { escapeAttribute, escapeText } from '../../shared/editor/html-text'
import type { NewFile } from './records'

// As the page's own schema writes it.
export function fileChipHtml({
  id,
  name,
  mime,
  kind,
}: Pick<NewFile, 'id' | 'name' | 'mime' | 'kind'>): string {
  // Only a link carries data-kind; a chip without it is a copy.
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
