import { pickAutoProjectColor } from '../../../shared/projects/colors'
import { nameInProjectId } from '../../projects/deleted-projects'
import { nextStamp } from '../stamps'
import { ownId, valuesOf } from './kinds'
import type { Local } from './news'
import { putShown } from './show'
import { markRecord } from './state'

// L1. A project can get lost with the devices that had read it, and what they had put into it would
// wait for ever. To be called when everything was read.
export function replaceLostProjects(local: Local): void {
  const { store } = local
  store.write(() => {
    const lost = store.all<{ id: string }>(
      `SELECT DISTINCT waits_for AS id FROM sync_records
       WHERE waits_for GLOB 'project/*' AND waits_for NOT IN (SELECT id FROM sync_records)`,
    )
    for (const { id } of lost) replaceProject(local, id)
  })
}

// The real project holds over it whenever it comes.
const OLDEST = nextStamp('', 0, '0')

// Inside a write. Nothing of the project is known here but its id.
export function replaceProject(local: Local, id: string): void {
  const time = local.now().toISOString()
  const { fields, text } = valuesOf('project', {
    ...{ name: nameInProjectId(ownId(id)), status: 'active', color: pickAutoProjectColor([]) },
    ...{ sort_order: 0, created_at: time, updated_at: time },
  })
  const stamped = Object.entries(fields).map(([name, value]) => [name, { stamp: OLDEST, value }])
  const live = {
    fields: Object.fromEntries(stamped),
    text: { stamp: OLDEST, value: text, seen: {} },
  }
  putShown(local, id, { live, tombstone: null })
  markRecord(local.store, id)
}
