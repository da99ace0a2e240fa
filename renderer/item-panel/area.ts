import { registerArea } from '../shell'
import { flushItemEdits } from './item-edits'
import { PropertiesToggle } from './properties-toggle'

registerArea({ id: 'item-panel', pageButton: PropertiesToggle, beforeExit: flushItemEdits })
