/*
 * Registers with the shell, as soon as it is loaded, what this area adds to the app: overlays,
 * palette entries, commands, a listener and a step before exit. The palette and the commands lead
 * to the same two actions, the import wizard and the import of a single file.
 */
import { isCreatingFree } from '../items'
import { matchesFromFileHotkey, registerArea, useAppStore } from '../shell'
import { CodeFileDrop } from './drops/code-file-drop'
import { ImportWizard } from './import/import-wizard'
import { LargeFileChoiceDialog } from './large-file-dialog'
import { useLargeFileChoiceStore } from './large-files'
import { allArrived } from './on-its-way'
import { openFileImport } from './open-file-import'
import { OsOpenQueue } from './os-open-queue'
import { chooseReplacing, listenToReplacing, ReplaceDialog } from './replace-dialog'

const importNotes = () => useAppStore.getState().setImportWizardOpen(true)

registerArea({
  id: 'transfer',
  beforeExit: allArrived,
  overlays: [CodeFileDrop, ImportWizard, LargeFileChoiceDialog, OsOpenQueue, ReplaceDialog],
  // The two choice dialogs are closed by giving them an answer, 'cancel' or null, and not by a
  // flag as the wizard is.
  closeOverlays() {
    useAppStore.getState().setImportWizardOpen(false)
    useLargeFileChoiceStore.getState().choose('cancel')
    chooseReplacing(null)
  },
  listen: listenToReplacing,
  palette: [
    {
      id: 'import-md-folder',
      group: 'export',
      title: 'palette.importMd',
      keywords: ['импорт', 'заметки', 'obsidian', 'evernote', 'notion', 'import', 'notes'],
      run: importNotes,
    },
    {
      id: 'open-file-for-edit',
      group: 'export',
      title: 'palette.openFileForEdit',
      keywords: ['открыть файл', 'импорт', 'open file', 'import'],
      hotkey: {
        action: 'hotkeys.global.fromFile',
        matches: press => matchesFromFileHotkey(press),
        isFree: isCreatingFree,
      },
      // Passes no place, whereas createFromFile hands on the one it was given.
      run: () => openFileImport(),
    },
  ],
  commands: {
    importNotes,
    createFromFile: place => void openFileImport(place),
  },
})
