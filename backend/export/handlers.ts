/*
 * Answers the export requests of a page. Markdown and site exports take several requests: one asks
 * the user for a destination and grants a token, "export:add" may send parts ahead, and the write
 * takes the token and joins those parts with the last ones. The spreadsheet and single-page
 * exports choose a path and write within one request, so they need no token.
 */
import { dirname } from 'node:path'
import { format } from 'date-fns'
import type { exportChannels, XlsxSheet } from '../../shared/channels/export'
import type { ExitFlush } from '../app/exit-flush'
import type { Backups } from '../backup/backups'
import { exportPortable } from '../backup/making/export-portable'
import type { Basis, HandlersOf } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { writeWhole } from '../disk/write-whole'
import { chooseFile } from '../files/choose-file'
import type { ReplaceQuestions } from '../files/replace-questions'
import type { Sync } from '../sync/service/sync'
import { startThread } from '../threads/start-thread'
import { exportPage } from './page'
import type { ExportPlaces } from './places'
import { addToPlace, dropPlace, grantPlace, takePlace } from './places'
import { sheetNames } from './sheet-names'
import { writeMarkdown } from './write-markdown'
import { writeSite } from './write-site'
import { TreeWriter } from './write-tree'

type Needs = Basis & {
  backups: Backups
  blobs: BlobFiles
  exitFlush: ExitFlush
  exportPlaces: ExportPlaces
  replaceQuestions: ReplaceQuestions
  sync: Sync
}

export const exportHandlers: HandlersOf<typeof exportChannels, Needs> = {
  async 'export:md:pick-dest'(wanted, context, sender) {
    if (wanted.kind === 'dir') {
      // Without a chosen path grantPlace answers null, and no token exists to drop.
      return grantPlace(context, 'folder', await context.host.dialogs.openFolder())
    }
    return grantPlace(context, 'file', await chooseFile(context, sender, wanted.suggestedName))
  },

  'export:add': ({ token, ...more }, context) => addToPlace(context, token, more),

  'export:drop': ({ token }, context) => dropPlace(context, token),

  async 'export:md:write'({ token, attachments, ...last }, context, sender) {
    // Taking the place uses up the token, even if the write fails later: another try starts with a
    // new choice.
    const { isReplacing, path, tree, ...sent } = takePlace(context, token, ['file', 'folder'])
    const files = {
      ...{ attachments, items: last.items },
      files: [...sent.files, ...last.files],
      diagrams: [...sent.diagrams, ...last.diagrams],
    }
    // In a folder the earlier parts went straight into the tree, so here "files" holds just the
    // last ones.
    if (tree) return writeMarkdown(context, sender, tree, files)
    // A single file was granted no tree. For /notes/a.md the writer gets /notes.
    const beside = new TreeWriter(context.home, dirname(path))
    return writeMarkdown(context, sender, beside, files, { path, isReplacing })
  },

  'export:page': exportPage,

  async 'export:xlsx'({ suggestedName, sheets }, context, sender) {
    const destPath = await chooseFile(context, sender, suggestedName)
    if (!destPath) return null
    const names = sheetNames(sheets.map(({ name }) => name))
    // Names come back in the order of the sheets: two called "Plan" become "Plan" and "Plan (2)".
    const named = sheets.map((sheet, at) => ({ ...sheet, name: names[at] ?? sheet.name }))
    // The workbook is complete before writeWhole is called, so a failing worker leaves the
    // destination untouched.
    await writeWhole(destPath, await workbookOf(named))
    return { destPath }
  },

  async 'export:site:pick-dest'(_payload, context, sender) {
    const name = `Zelkora ${format(context.now(), 'yyyy-MM-dd')}.zip`
    return grantPlace(context, 'site', await chooseFile(context, sender, name, '.zip'))
  },

  async 'export:site:write'({ token, files, attachments }, context) {
    // A place granted for Markdown is refused here, and its token is gone all the same.
    const { path, files: sent } = takePlace(context, token, ['site'])
    return writeSite(context, path, [...sent, ...files], attachments)
  },
  'export:all': async (_payload, context) => ({ filePath: await exportPortable(context) }),
}

// A long table takes seconds: other requests must not wait for it.
function workbookOf(workerData: readonly XlsxSheet[]): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const worker = startThread('workbook-worker', { workerData })
    worker.once('message', resolve)
    worker.once('error', reject)
    // After a message this reject does nothing, for a promise settles once. It keeps the request
    // from waiting forever when the worker ends silently.
    worker.once('exit', () => reject(new Error('The worker ended without a workbook')))
  })
}
