import { registerArea } from '../shell'
import { registerItemEditor } from '../workspace'
import { CodeLintChip } from './chrome/lint-chip'
import { TextPage } from './page/text-page'

registerItemEditor({ kind: 'code', component: TextPage, status: CodeLintChip })
registerArea({ id: 'text-editor', keyGroup: 'code' })
