/*
 * Connects each file channel with the function that does its work, and holds little logic of its
 * own. A handler picks the payload apart and passes the context on, which carries the store,
 * blobs, sync, read grants and open questions. Paths from the disk take two calls:
 * `files:grant-read-path` turns a path into a token, and a later channel trades the token for the
 * path. Where the user picks a file or folder in a dialog to link it, `linkChosen` or `relink`
 * goes on with the path directly, without a token.
 */
import { basename } from 'node:path'
import type { fileChannels } from '../../shared/channels/files'
import type { Basis, HandlersOf } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { answersSoon } from '../disk/answers'
import { UserError } from '../errors'
import { requireOpenItem } from '../items/rows'
import { readFileText } from '../search/file-texts'
import type { Sync } from '../sync/service/sync'
import {
  attachBytes,
  attachLink,
  attachPath,
  importContainer,
  importCopy,
  relink,
  takeGrant,
} from './attach'
import { dragOut } from './drag-out'
import { exportFile, openFile } from './hand-out'
import { pickFile, readImportText } from './import-text'
import { convertDocx, readSpreadsheet } from './office'
import type { ReadGrants } from './read-grants'
import { listFiles, UNKNOWN_MIME } from './records'
import { deleteFile } from './remove'
import type { ReplaceQuestions } from './replace-questions'
import { scanFolder } from './scan-folder'

type Needs = Basis & {
  blobs: BlobFiles
  readGrants: ReadGrants
  replaceQuestions: ReplaceQuestions
  sync: Sync
}

/**
 * The keys are the channel names, and `HandlersOf` ties payloads and answers to the channel's
 * types. Only the export needs to know the sender, for its dialog and the question about replacing
 * a file.
 */
export const fileHandlers: HandlersOf<typeof fileChannels, Needs> = {
  'files:list': ({ itemId }, context) => listFiles(context, itemId),
  'files:attach': ({ itemId, ...file }, context) => attachBytes(context, itemId, file),
  'files:attach-path': ({ itemId, ...file }, context) => attachPath(context, itemId, file),
  'files:link': ({ itemId, token, ...file }, context) =>
    attachLink(context, itemId, { ...file, path: takeGrant(context, token) }),
  'files:import-container': (payload, context) => importContainer(context, payload),

  'files:pickLink': ({ itemId }, context) =>
    linkChosen(context, itemId, () => context.host.dialogs.openFile([])),
  'files:pickLinkFolder': ({ itemId }, context) =>
    linkChosen(context, itemId, () => context.host.dialogs.openFolder()),
  'files:pickImport': (_, context) => pickFile(context),
  'files:relink': (shown, context) =>
    relink(context, shown, isFolder => {
      // `relink` decides which dialog is due, as it knows the link: a folder is to be replaced by
      // a folder, a file by a file.
      const { dialogs } = context.host
      return isFolder ? dialogs.openFolder() : dialogs.openFile([])
    }),
  'files:export': ({ fileId }, context, sender) => exportFile(context, sender, fileId),
  'files:replace': ({ id, choice }, { replaceQuestions }) => replaceQuestions.answer(id, choice),

  'files:import-copy': ({ fileId }, context) => importCopy(context, fileId),
  'files:open': (shown, context) => openFile(context, shown),
  'files:delete': (payload, context) => deleteFile(context, payload),
  'files:drag-out': (request, context) => dragOut(request, context),

  'files:readSpreadsheet': ({ fileId, mode }, context) => readSpreadsheet(context, fileId, mode),
  'files:readText': ({ fileId }, context) => readFileText(context, fileId),
  'files:convertDocx': ({ fileId }, context) => convertDocx(context, fileId),

  'files:grant-read-path': async ({ path }, { readGrants }) => {
    // Probed before the token is made, so that a path which doesn't answer fails here and not in
    // the channel that uses the token later.
    if (!(await answersSoon(path))) throw new UserError('refusal.noSuchFile')
    return readGrants.grant(path)
  },
  'files:revoke-read-grants': ({ tokens }, { readGrants }) => readGrants.revoke(tokens),
  'files:scan-drop-dir': ({ token }, context) => scanFolder(context, token),
  'files:readImportText': ({ token }, context) => readImportText(context, token),

  // No item of this store ever had such a link.
  'files:takeMirrorRemovalNotice': () => null,
}

/**
 * The dialog comes as a function because it must not open before the page has been checked. A
 * closed dialog gives null and links nothing. The path is all that a dialog tells, so the name is
 * its last part and the type is passed as unknown.
 */
async function linkChosen(context: Basis, itemId: string, choose: () => Promise<string | null>) {
  requireOpenItem(context, itemId)
  const path = await choose()
  return path
    ? attachLink(context, itemId, { path, name: basename(path), mime: UNKNOWN_MIME })
    : null
}
