/*
 * Packs page files and attachments into one zip that is streamed to the disk. Each entry is
 * registered with a function that opens its source, and yazl calls it when the entry's turn comes.
 * Attachments that are not there become warnings instead of entries, while an entry that fails
 * later breaks the whole archive.
 */
import { Readable } from 'node:stream'
import { ZipFile } from 'yazl'
import type { ExportAttachment, ExportFile, ExportWritten } from '../../shared/channels/export'
import { openAttachment } from '../attachments/open'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { writeWhole } from '../disk/write-whole'
import { UserError } from '../errors'
import type { Sync } from '../sync/service/sync'
import { hasAttachment, missingAttachment } from './attached'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

const PROGRESS_MS = 250
const MODE = 0o100644

// One archive of all files, each read when its turn comes.
export async function writeSite(
  context: Needs,
  path: string,
  files: readonly ExportFile[],
  attachments: readonly ExportAttachment[],
): Promise<ExportWritten> {
  const zip = new ZipFile()
  const archive = zip.outputStream as Readable
  // yazl reports errors on the `ZipFile`, not on its output. Destroying the output lets its reader
  // fail instead of waiting for more.
  zip.on('error', error => archive.destroy(error))
  let done = 0
  let toldAt = 0
  const add = (name: string, open: () => Promise<Readable>) =>
    zip.addReadStreamLazy(name, { mode: MODE }, give => {
      // Counts entries begun. When the archive has been read to its end, that is all of them.
      done += 1
      if (performance.now() - toldAt > PROGRESS_MS) {
        toldAt = performance.now()
        context.emit('export:progress', { done })
      }
      open().then(
        stream => {
          stream.on('error', error => zip.emit('error', error))
          give(null, stream)
        },
        error => zip.emit('error', error),
      )
    })

  for (const { relPath, content } of files) {
    add(relPath, async () => Readable.from([Buffer.from(content)], { objectMode: false }))
  }
  const warnings: string[] = []
  for (const attachment of attachments) {
    const { filename, destRelPath } = attachment
    if (await hasAttachment(context, attachment)) {
      add(destRelPath, async () => {
        const found = await openAttachment(context, filename)
        // It was there when its entry was registered, and an entry cannot be taken back.
        if (!found) throw new UserError('refusal.noAttachmentNamed', { name: filename })
        return found.content
      })
    } else warnings.push(missingAttachment(context, filename))
  }
  zip.end()
  await writeWhole(path, archive)
  return { written: done, warnings }
}
