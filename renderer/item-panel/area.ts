import { registerArea } from '../shell'
import { flushItemEdits } from './item-edits'
import { PropertiesToggle } from './properties-toggle'

registerArea({
  id: 'item-panel',
  pageButton: PropertiesToggle,
  async beforeExit() {
    if (!(await flushItemEdits())) throw new Error('The properties of an item are not stored')
  },
})
