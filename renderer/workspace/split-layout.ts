import { createDebouncedSettingsWriter, registerPendingSettingsFlush } from '../shell'
import { invoke, pageBridge } from '../ui'
import { useEditorStore } from './editor-store'

// Keeps the split's ratio and orientation in the settings: a change of orientation at
// once, a dragged divider when it rests.

const splitLayoutWriter = createDebouncedSettingsWriter(400)

// Answers how to stop.
export function followSplitLayout(): () => void {
  const stopFlush = registerPendingSettingsFlush('editor-split-layout', splitLayoutWriter.flush)
  const flushAtOnce = () => void splitLayoutWriter.flush().catch(() => {})
  window.addEventListener('beforeunload', flushAtOnce)
  const stopFollowing = useEditorStore.subscribe((state, before) => {
    const isTurned = state.splitOrientation !== before.splitOrientation
    if ((!isTurned && state.splitRatio === before.splitRatio) || !pageBridge()) return
    if (isTurned) {
      splitLayoutWriter.cancel()
      // The write has told of its failure itself.
      splitLayoutWriter.write(persistSplitLayoutNow).catch(() => {})
    } else {
      splitLayoutWriter.arm(persistSplitLayoutNow)
    }
  })
  return () => {
    stopFollowing()
    stopFlush()
    window.removeEventListener('beforeunload', flushAtOnce)
  }
}

async function persistSplitLayoutNow(): Promise<void> {
  if (!pageBridge()) return
  const { splitRatio, splitOrientation } = useEditorStore.getState()
  try {
    await invoke('settings:save', { splitRatio, splitOrientation })
  } catch (error) {
    console.warn('Не удалось сохранить раскладку сплита:', error)
    throw error
  }
}
