/*
 * Resumes item edits on opening or when a change names no project, and stores them before exit.
 */
import { registerArea } from '../shell'
import { on } from '../ui'
import { flushItemEdits, hasItemEdits, resumeItemEdits } from './item-edits'

registerArea({
  id: 'item-panel',
  listen: () =>
    on('items:changed', ({ projectId }) => projectId === undefined && resumeItemEdits()),
  // What came too late for a lock.
  whenOpen: resumeItemEdits,
  hasUnsaved: hasItemEdits,
  // A failed flush becomes an error, not a silent `false`.
  async beforeExit() {
    if (!(await flushItemEdits())) throw new Error('The properties of an item are not stored')
  },
})
