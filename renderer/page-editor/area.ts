import { registerDragSurface } from '../dnd'
import { matchesOutlineHotkey, registerArea } from '../shell'
import { registerItemEditor, toggleOutline, useEditorStore } from '../workspace'
import { CalloutKindMenu } from './blocks/containers/callout-kind-menu'
import { pageSurface } from './drag/note-editor-drop'
import { picturesArrived } from './images/arriving-pictures'
import { ImageMarkupOverlay } from './images/markup/markup-overlay'
import { RichPage } from './page/rich-page'

registerItemEditor({ kind: 'rich', component: RichPage })
registerDragSurface(pageSurface)
registerArea({
  id: 'page-editor',
  keyGroup: 'editor',
  overlays: [CalloutKindMenu, ImageMarkupOverlay],
  hotkeys: [
    {
      action: 'hotkeys.global.outline',
      matches: matchesOutlineHotkey,
      run() {
        const { editorMinimized, focusedPane } = useEditorStore.getState()
        if (!editorMinimized) toggleOutline(focusedPane)
      },
    },
  ],
  beforeExit: picturesArrived,
})
