import { registerArea } from '../shell'
import { flushItemEdits } from './item-edits'

registerArea({
  id: 'item-panel',
  async beforeExit() {
    if (!(await flushItemEdits())) throw new Error('The properties of an item are not stored')
  },
})
