import type { NoteReader } from '../../shared/editor'

let reader: Promise<NoteReader> | undefined

// Reads page HTML without a browser. Loading the DOM takes a while, so it waits until
// somebody needs it.
export function noteReader(): Promise<NoteReader> {
  reader ??= Promise.all([import('jsdom'), import('../../shared/editor')]).then(
    ([{ JSDOM }, editor]) => new editor.NoteReader(new JSDOM('<!doctype html>').window.document),
  )
  return reader
}
