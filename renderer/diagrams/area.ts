import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { DiagramEditor } from './diagram-editor'
import { DiagramMenu } from './diagram-menu'

registerItemEditor({ kind: 'diagram', component: DiagramEditor, menu: DiagramMenu })
registerArea({ id: 'diagrams', keyGroup: 'diagram' })
