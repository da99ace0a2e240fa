import { FIRST_PROJECT } from '../../projects/handlers'
import { rememberUsedId } from '../../projects/store'
import type { Store } from '../../store/store'

// A new store begins with an empty project. When it joins a fleet that has others, nobody misses
// it. It was never uploaded: its record is still marked.
export function dropFirstProject(store: Store): void {
  store.write(() => {
    const { id } =
      store.get<{ id: string }>(
        `SELECT projects.id FROM projects JOIN sync_records ON sync_records.id = 'project/' || projects.id
         WHERE name = ? AND updated_at = created_at AND mark IS NOT NULL
           AND (SELECT count(*) FROM projects) > 1
           AND NOT EXISTS (SELECT 1 FROM items WHERE project_id = projects.id)
           AND NOT EXISTS (SELECT 1 FROM item_folders WHERE project_id = projects.id)`,
        FIRST_PROJECT,
      ) ?? {}
    if (!id) return
    store.run('DELETE FROM projects WHERE id = ?', id)
    rememberUsedId(store, id)
  })
}
