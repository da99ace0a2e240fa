/*
 * Importing this module is enough to register the editor, preview and menu for diagrams, and the
 * area with its key group.
 */
import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { DiagramEditor } from './diagram-editor'
import { DiagramMenu } from './diagram-menu'
import { DiagramPreview } from './preview/diagram-preview'

registerItemEditor({
  kind: 'diagram',
  component: DiagramEditor,
  preview: DiagramPreview,
  menu: DiagramMenu,
})
registerArea({ id: 'diagrams', keyGroup: 'diagram' })
