import { shownFileName } from '../../shared/text/file-names'

// What a page proposes, as a name that every system takes. The extension is kept.
export function exportFileName(proposed: string): string {
  const last = proposed.split(/[\\/]/).at(-1) ?? ''
  const dot = last.lastIndexOf('.')
  const [title, extension] = dot < 0 ? [last, ''] : [last.slice(0, dot), last.slice(dot)]
  return `${shownFileName(title, 'file')}${extension.replace(/[^.\w-]/g, '')}`
}
