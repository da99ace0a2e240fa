import { shownFileName } from '../../shared/text/file-names'

// What a page proposes, as a name that every system takes. The extension is kept.
export function exportFileName(proposed: string): string {
  const last = proposed.split(/[\\/]/).at(-1) ?? ''
  // What follows the last dot can also be words: "Акт 5. Приёмка".
  const [extension = ''] = /(?<=.)\.[\w-]{1,20}$/.exec(last) ?? []
  return `${shownFileName(last.slice(0, last.length - extension.length), 'file')}${extension}`
}
