import { registerArea } from '../shell'
import { pageBridge } from '../ui'
import { filesArrived } from './attach-file'
import { CodeFileDrop } from './drops/code-file-drop'
import { LargeFileChoiceDialog } from './large-file-dialog'
import { openFileImport } from './open-file-import'
import { OsOpenQueue } from './os-open-queue'

const canChoose = !pageBridge()?.desktopOnlyChannels.has('files:pickImport')

registerArea({
  id: 'transfer',
  beforeExit: filesArrived,
  overlays: [CodeFileDrop, LargeFileChoiceDialog, OsOpenQueue],
  ...(canChoose && { commands: { createFromFile: place => void openFileImport(place) } }),
})
