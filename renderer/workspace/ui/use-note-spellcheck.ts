/*
 * Switches the spelling check in the app store at once and saves it to the settings in the
 * background.
 */
import { useAppStore } from '../../shell'
import { invoke } from '../../ui'

// Whether the editors check the spelling. One setting for all of them.
export function useNoteSpellcheck() {
  const enabled = useAppStore(state => state.spellcheckEnabled)
  function toggle() {
    useAppStore.getState().setSpellcheckEnabled(!enabled)
    void save(!enabled)
  }
  return { enabled, toggle }
}

async function save(spellcheckEnabled: boolean): Promise<void> {
  try {
    // Read first, so that the other editor settings are sent back unchanged.
    const { editor } = await invoke('settings:get')
    await invoke('settings:save', {
      editor: { ...editor, spellcheckEnabled },
      began: { editor },
    })
  } catch (error) {
    console.error('The spelling setting could not be saved:', error)
  }
}
