import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { DiagramEditor } from './diagram-editor'

registerItemEditor({ kind: 'diagram', component: DiagramEditor })
registerArea({ id: 'diagram', keyGroup: 'diagram' })
