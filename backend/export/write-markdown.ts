import { basename, extname } from 'node:path'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { ExportWritten, exportChannels } from '../../shared/channels/export'
import { openAttachment } from '../attachments/open'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { UserError } from '../errors'
import type { Sync } from '../sync/service/sync'
import { missingAttachment } from './attached'
import type { TreeFile, TreeWriter } from './write-tree'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

type Files = Omit<ParsedPayloadOf<(typeof exportChannels)['export:md:write']>, 'token'>

// `tree`: what has come already. `onlyFile`: the user chose this one file, so that nothing else is
// written but what belongs to it.
export async function writeMarkdown(
  context: Needs,
  tree: TreeWriter,
  { files, attachments, diagrams }: Files,
  onlyFile?: string,
): Promise<ExportWritten> {
  const all: TreeFile[] = [
    ...filesOfPage({ files, diagrams }),
    ...attachments.map(({ filename, destRelPath }) => ({
      relPath: destRelPath,
      content: async () => (await openAttachment(context, filename))?.content ?? null,
    })),
  ]
  if (onlyFile) {
    const name = basename(onlyFile)
    const assets = `${basename(name, extname(name))}.assets/`
    const isOther = ({ relPath }: TreeFile) => relPath !== name && !relPath.startsWith(assets)
    if (all.some(isOther)) throw new UserError('refusal.exportPath')
  }
  await tree.add(all)
  await tree.finish()
  const warnings = attachments
    .filter(({ destRelPath }) => tree.missing.has(destRelPath))
    .map(({ filename }) => missingAttachment(context, filename))
  return { written: tree.written, warnings }
}

export function filesOfPage({ files = [], diagrams = [] }: Partial<Files>): TreeFile[] {
  return [
    ...files.map(({ relPath, content }) => ({ relPath, content: async () => content })),
    ...diagrams.map(({ png, destRelPath }) => ({ relPath: destRelPath, content: async () => png })),
  ]
}
