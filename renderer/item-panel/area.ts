import { registerArea } from '../shell'
import { flushItemEdits } from './item-edits'

registerArea({ id: 'item-panel', beforeExit: flushItemEdits })
