/*
 * Registers the palette entry and the hotkey that open the quick note window, both offered under
 * the same condition.
 */
import { hasMod, type KeyPress, registerArea } from '../shell'
import { invoke, pageBridge, translateCached as t, useToastStore } from '../ui'
import { catchLettersWhile } from './first-letters'

// The way to the window for a quick note, whose page this folder is.
registerArea({
  id: 'capture',
  palette: [
    {
      id: 'quick-capture',
      group: 'create',
      title: 'hotkeys.global.quickCapture',
      keywords: ['быстрая заметка', 'quick note'],
      hotkey: {
        action: 'hotkeys.global.quickCapture',
        matches: isCaptureHotkey,
        isOffered: hasWindows,
      },
      isApplicable: hasWindows,
      run: showCapture,
    },
  ],
})

function hasWindows(): boolean {
  // Without a page bridge this is `!undefined`, so the entry is offered there too.
  return !pageBridge()?.desktopOnlyChannels.has('capture:show')
}

function isCaptureHotkey(press: KeyPress): boolean {
  // Compares `code`, the physical key, so the keyboard layout doesn't matter.
  return hasMod(press) && press.shiftKey && !press.altKey && press.code === 'Space'
}

async function showCapture(): Promise<void> {
  try {
    // Letters typed before the window opens are caught meanwhile.
    await catchLettersWhile(() => invoke('capture:show'))
  } catch {
    useToastStore.getState().push(t('capture.notOpened'), 'error')
  }
}
