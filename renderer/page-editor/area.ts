/*
 * Plugs the page editor into the program as soon as it is imported. The three calls run at load
 * and hand over the component for 'rich' items, the surface for drags, and an area with its
 * overlays, palette commands and exit step. It exports nothing, so the import alone does the work.
 */
import { registerDragSurface } from '../dnd'
import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { CalloutKindMenu } from './blocks/containers/callout-kind-menu'
import { closeCalloutMenu } from './blocks/containers/callout-menu-store'
import { pageSurface } from './drag/note-editor-drop'
import { ImageMarkupOverlay } from './images/markup/markup-overlay'
import { useMarkupStore } from './images/markup/markup-store'
import { saveOpenPlaces } from './navigation/session-record'
import { documentCommands } from './page/document-commands'
import { RichPage } from './page/rich-page'

registerItemEditor({ kind: 'rich', component: RichPage })
registerDragSurface(pageSurface)
registerArea({
  id: 'page-editor',
  keyGroup: 'editor',
  overlays: [CalloutKindMenu, ImageMarkupOverlay],
  closeOverlays() {
    closeCalloutMenu()
    useMarkupStore.setState({ request: null })
  },
  palette: documentCommands,
  async beforeExit() {
    saveOpenPlaces()
  },
})
