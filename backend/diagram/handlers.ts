/*
 * Writes a drawing as SVG, PNG or JSON to a path that is asked for first, and reads one back as
 * text. The exports differ only in the field they hand to `save`; the import returns its text
 * unparsed.
 */
import { readFile, stat } from 'node:fs/promises'
import type { diagramChannels } from '../../shared/channels/diagram'
import { ITEM_BODY_MAX_CHARS } from '../../shared/limits'
import { EXCALIDRAW_FILE_EXTENSION } from '../../shared/pages/diagram-body'
import type { Basis, HandlersOf, Sender } from '../basis'
import { writeWhole } from '../disk/write-whole'
import { UserError } from '../errors'
import { chooseFile } from '../files/choose-file'
import type { ReplaceQuestions } from '../files/replace-questions'

type Needs = Basis & { replaceQuestions: ReplaceQuestions }

export const diagramHandlers: HandlersOf<typeof diagramChannels, Needs> = {
  'diagram:export-svg': ({ svg, name }, ...asked) => save(asked, name, svg),
  'diagram:export-png': ({ png, name }, ...asked) => save(asked, name, png),
  'diagram:export-excalidraw': ({ json, name }, ...asked) => save(asked, name, json),
  async 'diagram:import-excalidraw'(_, { host }) {
    const path = await host.dialogs.openFile([`.${EXCALIDRAW_FILE_EXTENSION}`, '.json'])
    if (!path) return null
    // Asked before reading, so that a file over the limit is never loaded. This counts bytes: a
    // Cyrillic letter in UTF-8 weighs two.
    const { size } = await stat(path)
    // With its pictures a drawing that was written out from here can be as large.
    if (size > ITEM_BODY_MAX_CHARS) throw new UserError('refusal.diagramTooLarge')
    return { json: await readFile(path, 'utf8') }
  },
}

/**
 * The tuple is the rest of a handler's arguments, in their order. Without a chosen path nothing is
 * written, and the answer lacks `filePath`.
 */
async function save(
  [context, sender]: [Needs, Sender],
  name: string,
  content: string | Uint8Array,
) {
  const filePath = await chooseFile(context, sender, name)
  if (!filePath) return {}
  await writeWhole(filePath, content)
  return { filePath }
}
