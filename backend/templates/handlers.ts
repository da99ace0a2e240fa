/*
 * Lists, saves and deletes templates in the store. Saving only ever inserts a row, under a name
 * that isn't taken yet. The list is read by age and then sorted by name; that sort is stable, so
 * names that compare equal keep the older one first.
 */
import type { templateChannels } from '../../shared/channels/templates'
import { collator } from '../../shared/text/collator'
import type { HandlersOf } from '../basis'
import { UserError } from '../errors'
import { randomId } from '../ids'

const names = collator('ru')

export const templateHandlers: HandlersOf<typeof templateChannels> = {
  'templates:list': (_payload, { store }) =>
    store
      .all<{ id: string; name: string; body: string }>(
        'SELECT id, name, body FROM templates ORDER BY created_at, id',
      )
      .sort((a, b) => names.compare(a.name, b.name)),

  // Always a new one: replacing a template of the same name would destroy it silently. So it gets a
  // number.
  'templates:save': ({ name, body }, { store, now }) => {
    const trimmed = name.trim()
    if (trimmed === '') throw new UserError('refusal.templateNameMissing')
    const isTaken = (free: string) => store.get('SELECT 1 FROM templates WHERE name = ?', free)
    let free = trimmed
    // The number goes on the trimmed name, not on the last try: with "A" and "A (2)" taken, the
    // next is "A (3)".
    for (let number = 2; isTaken(free); number++) free = `${trimmed} (${number})`
    store.write(() =>
      store.run(
        'INSERT INTO templates (id, name, body, created_at) VALUES (?, ?, ?, ?)',
        `p_${randomId(16)}`,
        free,
        body,
        now().toISOString(),
      ),
    )
  },

  'templates:delete': ({ id }, { store }) => {
    store.write(() => store.run('DELETE FROM templates WHERE id = ?', id))
  },
}
