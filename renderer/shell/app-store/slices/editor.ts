import type { ItemLayoutWidth } from '../../../../shared/records'
import type { SettingsMirror, Slice } from '../slice'

export interface EditorSlice {
  typographyEnabled: boolean
  layoutWidthDefault: ItemLayoutWidth

  setTypographyEnabled(enabled: boolean): void
  setLayoutWidthDefault(width: ItemLayoutWidth): void
}

export const editorSlice: Slice<EditorSlice> = set => ({
  typographyEnabled: false,
  layoutWidthDefault: 'column',

  setTypographyEnabled: typographyEnabled => set({ typographyEnabled }),
  setLayoutWidthDefault: layoutWidthDefault => set({ layoutWidthDefault }),
})

export const mirrorEditorSettings: SettingsMirror = ({ editor }) => ({
  typographyEnabled: editor?.typographyEnabled ?? false,
  layoutWidthDefault: editor?.layoutWidth ?? 'column',
})
