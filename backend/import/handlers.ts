/*
 * Answers the import channels by passing them on to the imports service of the context. The pick
 * handlers open a dialog and answer with a token in place of the chosen path, and scanning and the
 * mail preview take a token as well. A run takes a runToken instead, and for whole sources also
 * the active space of the window that asked.
 */
import type { importChannels } from '../../shared/channels/import'
import type { Basis, HandlersOf } from '../basis'
import type { ReadGrants } from '../files/read-grants'
import type { WindowSettings } from '../session/window-settings'
import type { Imports } from './imports'

type Needs = Basis & { imports: Imports; readGrants: ReadGrants; windowSettings: WindowSettings }

export const importHandlers: HandlersOf<typeof importChannels, Needs> = {
  'import:pick-folder': (_, context) => chosen(context, context.host.dialogs.openFolder()),
  'import:pick-enex': (_, context) => chosen(context, context.host.dialogs.openFile(['.enex'])),
  'import:pick-notion': (_, context) => chosen(context, context.host.dialogs.openFile(['.zip'])),
  'import:pick-eml': (_, context) => chosen(context, context.host.dialogs.openFile(['.eml'])),
  'import:scan': ({ token }, context) => context.imports.scan(token),
  'import:run': ({ projectName, runToken }, { imports, windowSettings }, sender) =>
    imports.run(runToken, projectName, windowSettings.of(sender).activeSpaceId),
  'import:cancel': (_, context) => context.imports.cancel(),
  'import:preview-eml': ({ token }, context) => context.imports.previewMail(token),
  'import:run-eml': ({ projectId, runToken }, context) =>
    context.imports.runMail(runToken, projectId),
}

/**
 * An empty choice, such as null, grants nothing and is answered with null.
 */
async function chosen(
  { readGrants }: Basis & { readGrants: ReadGrants },
  choice: Promise<string | null>,
) {
  const path = await choice
  return path ? { token: readGrants.grant(path) } : null
}
