import { isCreatingFree } from '../items'
import { matchesFromFileHotkey, registerArea } from '../shell'
import { pageBridge } from '../ui'
import { filesArrived } from './attach-file'
import { CodeFileDrop } from './drops/code-file-drop'
import { LargeFileChoiceDialog } from './large-file-dialog'
import { useLargeFileChoiceStore } from './large-files'
import { openFileImport } from './open-file-import'
import { OsOpenQueue } from './os-open-queue'

const canChoose = !pageBridge()?.desktopOnlyChannels.has('files:pickImport')

registerArea({
  id: 'transfer',
  beforeExit: filesArrived,
  overlays: [CodeFileDrop, LargeFileChoiceDialog, OsOpenQueue],
  closeOverlays: () => useLargeFileChoiceStore.getState().choose('cancel'),
  palette: [
    {
      id: 'open-file-for-edit',
      group: 'export',
      title: 'palette.openFileForEdit',
      keywords: ['открыть файл', 'импорт', 'open file', 'import'],
      hotkey: {
        action: 'hotkeys.global.fromFile',
        matches: press => matchesFromFileHotkey(press),
        isFree: isCreatingFree,
        isOffered: () => canChoose,
      },
      isApplicable: () => canChoose,
      run: () => openFileImport(),
    },
  ],
  ...(canChoose && { commands: { createFromFile: place => void openFileImport(place) } }),
})
