/*
 * Keeps the editor's preferences, all copied from the one `editor` setting, which is split between
 * a mirror and a seed.
 */
import type { ItemLayoutWidth } from '../../../../shared/records'
import type { SettingsMirror, Slice } from '../slice'

export interface EditorSlice {
  spellcheckEnabled: boolean
  typographyEnabled: boolean
  layoutWidthDefault: ItemLayoutWidth

  setSpellcheckEnabled(enabled: boolean): void
}

export const editorSlice: Slice<EditorSlice> = set => ({
  spellcheckEnabled: true,
  typographyEnabled: false,
  layoutWidthDefault: 'column',

  setSpellcheckEnabled: spellcheckEnabled => set({ spellcheckEnabled }),
})

export const editorMirror: SettingsMirror = {
  editor: ({ typographyEnabled, layoutWidth }) => ({
    typographyEnabled,
    layoutWidthDefault: layoutWidth,
  }),
}

/**
 * Apart from the mirror, so that a later refresh doesn't undo what setSpellcheckEnabled has set.
 */
export const editorSeed: SettingsMirror = {
  editor: ({ spellcheckEnabled }) => ({ spellcheckEnabled }),
}
