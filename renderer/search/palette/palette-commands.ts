/*
 * Gathers the palette commands of the areas into one sorted, translated list, and separately
 * builds the context that a command's isApplicable is asked with. The list is a plain function
 * over what the areas offer at the moment of the call; the context is a hook that follows the app
 * and editor stores.
 */
import { useShallow } from 'zustand/react/shallow'
import type { Translate } from '../../../shared/translate'
import {
  allAreas,
  hotkeyLabel,
  type PaletteContext,
  type PaletteEntry,
  useAppStore,
} from '../../shell'
import { hasVisibleTabs, spaceBoundary, tabOf, useEditorStore } from '../../workspace'
import { placeOfCommand } from './command-order'

// A command as the list shows it.
export interface PaletteCommand
  extends Pick<PaletteEntry, 'id' | 'group' | 'keywords' | 'isApplicable' | 'run'> {
  title: string
  hint?: string
}

// Read anew each time: titles follow what the user has before him.
export function paletteCommands(t: Translate): PaletteCommand[] {
  // Sorted by id while the entries are still whole. The sort is stable, so commands of equal place
  // keep the order of their areas.
  return allAreas()
    .flatMap(({ palette = [], changingPalette }) => [...palette, ...(changingPalette?.() ?? [])])
    .toSorted((a, b) => placeOfCommand(a.id) - placeOfCommand(b.id))
    .map(({ title, hotkey, ...command }) => ({
      ...command,
      title: typeof title === 'string' ? t(title) : title(t),
      ...(hotkey && { hint: hotkeyLabel(hotkey.action, undefined, hotkey.place) }),
    }))
}

export function usePaletteContext(): PaletteContext {
  const currentProjectId = useAppStore(state => state.currentProjectId)
  const hasEditorTabs = useEditorStore(state => hasVisibleTabs(state, spaceBoundary()))
  // The selector makes a new object at each call, so without the shallow comparison a store change
  // elsewhere would count as a change here.
  const tab = useEditorStore(
    useShallow(state => {
      const { viewMode, language } = tabOf(state, state.activeTabId) ?? {}
      return { viewMode, language }
    }),
  )
  // Without an active tab both fields are undefined and become null here.
  const { viewMode = null, language = null } = tab
  return {
    activeTabType: viewMode === 'rich' ? 'note' : viewMode,
    activeTabLanguage: viewMode === 'code' ? language : null,
    hasEditorTabs,
    currentProjectId,
  }
}
