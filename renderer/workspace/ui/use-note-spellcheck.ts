import { useEffect, useState } from 'react'
import { invoke, pageBridge } from '../../ui'

// Whether the editors check the spelling. One setting for all of them.
export function useNoteSpellcheck() {
  const [enabled, setEnabled] = useState(true)
  useEffect(() => {
    if (!pageBridge()) return
    let isCurrent = true
    invoke('settings:get').then(
      ({ editor }) => isCurrent && setEnabled(editor.spellcheckEnabled),
      error => console.error('The spelling setting could not be read:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [])

  function toggle() {
    setEnabled(!enabled)
    void save(!enabled)
  }
  return { enabled, toggle }
}

async function save(spellcheckEnabled: boolean): Promise<void> {
  try {
    const { editor } = await invoke('settings:get')
    await invoke('settings:save', { editor: { ...editor, spellcheckEnabled } })
  } catch (error) {
    console.error('The spelling setting could not be saved:', error)
  }
}
