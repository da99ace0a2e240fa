import type { Locale } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { StoreFollower } from '../store/follower'
import { createProject } from './create'

export function firstProject(locale: Locale): { name: string; goal: string } {
  return { name: t(locale, 'picker.addProject'), goal: t(locale, 'projectModal.firstGoal') }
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
