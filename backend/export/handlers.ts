import { dirname, extname } from 'node:path'
import { format } from 'date-fns'
import type { exportChannels, XlsxSheet } from '../../shared/channels/export'
import type { ExitFlush } from '../app/exit-flush'
import type { Backups } from '../backup/backups'
import { exportPortable } from '../backup/making/export-portable'
import type { Basis, HandlersOf } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { writeWhole } from '../disk/write-whole'
import { exportFileName } from '../files/export-file-name'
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
  sync: Sync
}

export const exportHandlers: HandlersOf<typeof exportChannels, Needs> = {
  async 'export:md:pick-dest'(wanted, context) {
    const { dialogs } = context.host
    if (wanted.kind === 'dir') return grantPlace(context, 'folder', await dialogs.openFolder())
    const path = await dialogs.saveFile(exportFileName(wanted.suggestedName))
    return grantPlace(context, 'file', path)
  },

  'export:add': ({ token, ...more }, context) => addToPlace(context, token, more),

  'export:drop': ({ token }, context) => dropPlace(context, token),

  async 'export:md:write'({ token, attachments, ...last }, context) {
    const { path, tree, ...sent } = takePlace(context, token, ['file', 'folder'])
    const files = {
      attachments,
      files: [...sent.files, ...last.files],
      diagrams: [...sent.diagrams, ...last.diagrams],
    }
    if (tree) return writeMarkdown(context, tree, files)
    return writeMarkdown(context, new TreeWriter(dirname(path)), files, path)
  },

  'export:page': exportPage,

  async 'export:xlsx'({ suggestedName, sheets }, { host }) {
    const destPath = await host.dialogs.saveFile(exportFileName(suggestedName))
    if (!destPath) return null
    const names = sheetNames(sheets.map(({ name }) => name))
    const named = sheets.map((sheet, at) => ({ ...sheet, name: names[at] ?? sheet.name }))
    await writeWhole(destPath, await workbookOf(named))
    return { destPath }
  },

  async 'export:site:pick-dest'(_payload, context) {
    const name = `Zelkora ${format(context.now(), 'yyyy-MM-dd')}.zip`
    const path = await context.host.dialogs.saveFile(name)
    return grantPlace(context, 'site', path && (extname(path) ? path : `${path}.zip`))
  },

  async 'export:site:write'({ token, files, attachments }, context) {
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
    worker.once('exit', () => reject(new Error('The worker ended without a workbook')))
  })
}
