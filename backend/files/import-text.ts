/*
 * Reads files from the disk whose text is to become a page or a diagram. `pickFile` lets the user
 * choose one and answers with a token instead of the path; `readImportText` trades such a token,
 * or one from elsewhere, for the text, and refuses what isn't strict UTF-8.
 */
import { open } from 'node:fs/promises'
import { basename } from 'node:path'
import type { AnswerOf } from '../../shared/channels/channel'
import type { fileChannels, PickedFile } from '../../shared/channels/files'
import { DIAGRAM_DROP_MAX_BYTES, isExcalidrawFileName } from '../../shared/pages/diagram-body'
import { decodeTextFileStrict } from '../../shared/text/strict-utf8'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { statOf, takeGrant } from './attach'
import type { ReadGrants } from './read-grants'

type Needs = Basis & { readGrants: ReadGrants }

export async function pickFile(context: Needs): Promise<PickedFile | null> {
  const path = await context.host.dialogs.openFile([])
  if (!path) return null
  const name = basename(path)
  const { size } = await statOf(path, name)
  return { name, size, token: context.readGrants.grant(path) }
}

// The text of a file that becomes a page or a diagram.
export async function readImportText(
  context: Needs,
  token: string,
): Promise<AnswerOf<(typeof fileChannels)['files:readImportText']>> {
  const path = takeGrant(context, token)
  const name = basename(path)
  const text = decodeTextFileStrict(await readWhole(path, name))
  if (!text.ok) {
    throw new UserError('refusal.notUtf8', { name })
  }
  // The token was used up above, so a diagram gets a fresh one for attaching the same file. Other
  // files come without the field.
  return {
    name,
    content: text.text,
    ...(isExcalidrawFileName(name) && { attachToken: context.readGrants.grant(path) }),
  }
}

async function readWhole(path: string, name: string): Promise<Uint8Array> {
  // Checked before opening, since opening a named pipe would wait for somebody to write to it.
  if (!(await statOf(path, name)).isFile()) throw new UserError('refusal.fileUnreadable', { name })
  const file = await open(path)
  try {
    // Whatever it said of its size before.
    const { size } = await file.stat()
    // A file of exactly the limit still passes. The refusal leaves through `finally`, so the
    // handle is closed then too.
    if (size > DIAGRAM_DROP_MAX_BYTES) throw new UserError('refusal.over10Mb', { name })
    return await file.readFile()
  } finally {
    await file.close()
  }
}
