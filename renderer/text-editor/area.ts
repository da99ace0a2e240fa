/*
 * Registers, as soon as it is loaded, the page and status component for items of kind code, and
 * the area whose palette joins two command lists.
 */
import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { TextPageStatus } from './chrome/text-page-status'
import { surfaceCommands } from './commands/surface-commands'
import { textPageCommands } from './commands/text-page-commands'
import { TextPage } from './page/text-page'

registerItemEditor({ kind: 'code', component: TextPage, status: TextPageStatus })
registerArea({
  id: 'text-editor',
  keyGroup: 'code',
  palette: [...surfaceCommands, ...textPageCommands],
})
