import { Worker } from 'node:worker_threads'
import type { exportChannels, XlsxSheet } from '../../shared/channels/export'
import { exportPortable } from '../backup/export-portable'
import type { HandlersOf } from '../context'
import { exportFileName } from '../files/export-file-name'
import { writeWhole } from '../files/write-whole'
import { sheetNames } from './sheet-names'

export const exportHandlers: HandlersOf<typeof exportChannels> = {
  async 'export:xlsx'({ suggestedName, sheets }, { host }) {
    const destPath = await host.dialogs.saveFile(exportFileName(suggestedName))
    if (!destPath) return null
    const names = sheetNames(sheets.map(({ name }) => name))
    const named = sheets.map((sheet, at) => ({ ...sheet, name: names[at] ?? sheet.name }))
    await writeWhole(destPath, await workbookOf(named))
    return { destPath }
  },

  'export:all': async (_payload, context) => ({ filePath: await exportPortable(context) }),
}

// A long table takes seconds: other requests must not wait for it.
function workbookOf(workerData: readonly XlsxSheet[]): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./workbook-worker.js', import.meta.url), { workerData })
    worker.unref()
    worker.once('message', resolve)
    worker.once('error', reject)
    worker.once('exit', () => reject(new Error('The worker ended without a workbook')))
  })
}
