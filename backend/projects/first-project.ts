import type { Locale } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { StoreFollower } from '../store/follower'
import { createProject, paletteIn } from './create'

export function firstProject(locale: Locale): { name: string; goal: string } {
  return { name: t(locale, 'picker.addProject'), goal: t(locale, 'projectModal.firstGoal') }
}

// Nobody has changed anything about it.
export const IS_AS_MADE = 'name = :name AND goal = :goal AND updated_at = created_at'

// Whoever chooses his language finds it in that, as long as it is as it was made and no item has one
// of its labels. One that is shared stays: on another device somebody may have named it just now.
export function translateFirstProject({ emit, settings, store }: Basis, from: Locale): void {
  const to = settings.onDevice().uiLocale
  if (to === from || store.get('SELECT 1 FROM sync_self')) return
  const { name, goal } = firstProject(to)
  store.write(() =>
    store.run(
      `UPDATE projects SET name = :newName, goal = :newGoal, label_palette = :palette
       WHERE ${IS_AS_MADE}
         AND NOT EXISTS (SELECT 1 FROM items WHERE project_id = projects.id AND labels <> '[]')`,
      { ...firstProject(from), newName: name, newGoal: goal, palette: paletteIn(to) },
    ),
  )
  emit('items:changed', {})
}

// An empty store begins with one project, so that the first page has a place.
export class FirstProject implements StoreFollower {
  constructor(private readonly context: Pick<Basis, 'now' | 'settings' | 'store'>) {}

  storeOpened(): void {
    this.ensure()
  }

  storeReplaced(): void {
    this.ensure()
  }

  private ensure(): void {
    const { settings, store } = this.context
    // Looked up first: the store opens also where nothing can be written.
    if (store.get(`SELECT 1 FROM meta WHERE key = 'first-project'`)) return
    store.write(() => {
      store.run(`INSERT INTO meta (key, value) VALUES ('first-project', 'made')`)
      if (store.get('SELECT 1 FROM projects')) return
      createProject(this.context, firstProject(settings.onDevice().uiLocale))
    })
  }
}
