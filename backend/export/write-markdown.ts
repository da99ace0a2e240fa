/*
 * Gathers the text files, diagrams and attachments of an export into one list and gives it to a
 * `TreeWriter`, which writes them aside first and then moves them to their places. Between the two
 * steps the user is asked if files there would lose their content. Once all are in place the
 * export is remembered, and attachments without content come back as warnings.
 */
import { basename, dirname, extname, join } from 'node:path'
import { format } from 'date-fns'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { ExportOutcome, exportChannels } from '../../shared/channels/export'
import { openAttachment } from '../attachments/open'
import type { Basis, Sender } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { UserError } from '../errors'
import { isThere } from '../files/choose-file'
import type { ReplaceQuestions } from '../files/replace-questions'
import { rememberExport } from '../import/memory'
import type { Sync } from '../sync/service/sync'
import { missingAttachment } from './attached'
import type { TreeFile, TreeWriter } from './write-tree'

type Needs = Basis & { blobs: BlobFiles; replaceQuestions: ReplaceQuestions; sync: Sync }

type Files = Omit<ParsedPayloadOf<(typeof exportChannels)['export:md:write']>, 'token'>

// `tree`: what has come already. `onlyFile`: the user chose this one file, so that nothing else is
// written but what belongs to it. Null: he keeps what is there.
export async function writeMarkdown(
  context: Needs,
  sender: Sender,
  tree: TreeWriter,
  { files, attachments, diagrams, items }: Files,
  onlyFile?: { path: string; isReplacing: boolean },
): Promise<ExportOutcome | null> {
  const all: TreeFile[] = [
    ...filesOfPage({ files, diagrams }),
    ...attachments.map(({ filename, destRelPath }) => ({
      relPath: destRelPath,
      // Opened when the tree gets to it. Null puts the path into `tree.missing`, from which the
      // warnings below are made.
      content: async () => (await openAttachment(context, filename))?.content ?? null,
    })),
  ]
  if (onlyFile) {
    // For a chosen `Plan.md` the list may hold `Plan.md` itself and what lies below
    // `Plan.assets/`. Anything else is refused before a part is written.
    const name = basename(onlyFile.path)
    const assets = `${basename(name, extname(name))}.assets/`
    const isOther = ({ relPath }: TreeFile) => relPath !== name && !relPath.startsWith(assets)
    if (all.some(isOther)) throw new UserError('refusal.exportPath')
  }
  await tree.add(all)
  const root = await tree.finish(async lost => {
    // He was asked about the chosen file itself when he chose it.
    const known = onlyFile?.isReplacing && basename(onlyFile.path)
    // When no chosen file is being replaced, `known` is false or undefined and equals no path, so
    // every lost file stays in the question.
    const [first, ...more] = lost.filter(relPath => relPath !== known)
    if (first === undefined) return tree.root
    const place = onlyFile ? dirname(join(tree.root, first)) : tree.root
    const question = { folder: basename(place), count: 1 + more.length, hasBeside: !onlyFile }
    const choice = await context.replaceQuestions.ask(sender.id, { kind: 'files', ...question })
    // `beside` leads to a new folder inside the root. A null choice passes through, and `finish`
    // then moves nothing.
    return choice === 'beside' ? freeFolder(context, tree.root) : choice && tree.root
  })
  if (root === null) return null
  const attached = attachments.map(({ itemId, destRelPath: relPath }) => ({ itemId, relPath }))
  // `root` is the folder the files really went to, which can be the new one.
  rememberExport(context.store, root, [...items, ...attached])
  const warnings = attachments
    .filter(({ destRelPath }) => tree.missing.has(destRelPath))
    .map(({ filename }) => missingAttachment(context, filename))
  return { destPath: onlyFile?.path ?? root, written: tree.written, warnings }
}

function freeFolder({ now }: Basis, place: string): string {
  const name = `Zelkora ${format(now(), 'yyyy-MM-dd')}`
  // The first try has no number, the next ones end in (2), (3) and so on. `finish` makes the
  // folder.
  for (let number = 1; ; number++) {
    const path = join(place, number === 1 ? name : `${name} (${number})`)
    if (!isThere(path)) return path
  }
}

export function filesOfPage({
  files = [],
  diagrams = [],
}: Partial<Pick<Files, 'files' | 'diagrams'>>): TreeFile[] {
  return [
    ...files.map(({ relPath, content }) => ({ relPath, content: async () => content })),
    ...diagrams.map(({ png, destRelPath }) => ({ relPath: destRelPath, content: async () => png })),
  ]
}
