import type { ItemLayoutWidth } from '../../../../shared/records'
import type { SettingsMirror, SettingsSeed, Slice } from '../slice'

export interface EditorSlice {
  spellcheckEnabled: boolean
  typographyEnabled: boolean
  layoutWidthDefault: ItemLayoutWidth

  setSpellcheckEnabled(enabled: boolean): void
  setTypographyEnabled(enabled: boolean): void
  setLayoutWidthDefault(width: ItemLayoutWidth): void
}

export const editorSlice: Slice<EditorSlice> = set => ({
  spellcheckEnabled: true,
  typographyEnabled: false,
  layoutWidthDefault: 'column',

  setSpellcheckEnabled: spellcheckEnabled => set({ spellcheckEnabled }),
  setTypographyEnabled: typographyEnabled => set({ typographyEnabled }),
  setLayoutWidthDefault: layoutWidthDefault => set({ layoutWidthDefault }),
})

export const mirrorEditorSettings: SettingsMirror = ({ editor }) => ({
  typographyEnabled: editor?.typographyEnabled ?? false,
  layoutWidthDefault: editor?.layoutWidth ?? 'column',
})

export const seedSpellcheck: SettingsSeed = ({ editor }) => ({
  spellcheckEnabled: editor?.spellcheckEnabled ?? true,
})
