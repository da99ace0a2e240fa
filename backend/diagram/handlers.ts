import { readFile, stat } from 'node:fs/promises'
import type { diagramChannels } from '../../shared/channels/diagram'
import { ITEM_BODY_MAX_CHARS } from '../../shared/limits'
import { EXCALIDRAW_FILE_EXTENSION } from '../../shared/pages/diagram-body'
import type { Basis, HandlersOf } from '../basis'
import { writeWhole } from '../disk/write-whole'
import { UserError } from '../errors'
import { exportFileName } from '../files/export-file-name'

export const diagramHandlers: HandlersOf<typeof diagramChannels> = {
  'diagram:export-svg': ({ svg, name }, context) => save(context, name, svg),
  'diagram:export-png': ({ png, name }, context) => save(context, name, png),
  'diagram:export-excalidraw': ({ json, name }, context) => save(context, name, json),
  async 'diagram:import-excalidraw'(_, { host }) {
    const path = await host.dialogs.openFile([`.${EXCALIDRAW_FILE_EXTENSION}`, '.json'])
    if (!path) return null
    const { size } = await stat(path)
    // With its pictures a drawing that was written out from here can be as large.
    if (size > ITEM_BODY_MAX_CHARS) throw new UserError('refusal.diagramTooLarge')
    return { json: await readFile(path, 'utf8') }
  },
}

async function save({ host }: Basis, name: string, content: string | Uint8Array) {
  const filePath = await host.dialogs.saveFile(exportFileName(name))
  if (!filePath) return {}
  await writeWhole(filePath, content)
  return { filePath }
}
