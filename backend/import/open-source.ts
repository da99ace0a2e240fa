/*
 * Picks the reader for a chosen source by its kind, behind one interface of listing, reading and
 * closing. Folders and Notion archives share a reader over a tree of files, which gets a function
 * that builds the tree; note exports and mails have readers of their own.
 */
import type { Source, SourceReader } from './source'
import { archiveTree } from './sources/archive-tree'
import { EmlReader } from './sources/eml'
import { EnexReader } from './sources/enex'
import { folderTree } from './sources/file-tree'
import { FilesReader } from './sources/files-reader'
import { notionNaming } from './sources/notion'

export function openSource(source: Source): SourceReader {
  const { incoming, kind, locale, path } = source
  switch (kind) {
    case 'folder':
      return new FilesReader(source, async () => folderTree(path, locale))
    case 'notion':
      return new FilesReader(
        source,
        () => archiveTree(path, locale, incoming.folder),
        notionNaming(locale),
      )
    case 'enex':
      return new EnexReader(source)
    case 'eml':
      return new EmlReader(source)
  }
}
