import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { TextEditor } from './text-editor'

registerItemEditor({ kind: 'code', component: TextEditor })
registerArea({ id: 'code' })
