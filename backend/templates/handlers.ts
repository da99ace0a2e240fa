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

  // Always a new one: replacing a template of the same name would destroy it silently.
  'templates:save': ({ name, body }, { store, now }) => {
    const trimmed = name.trim()
    if (trimmed === '') throw new UserError('refusal.templateNameMissing')
    store.write(() =>
      store.run(
        'INSERT INTO templates (id, name, body, created_at) VALUES (?, ?, ?, ?)',
        `p_${randomId(16)}`,
        trimmed,
        body,
        now().toISOString(),
      ),
    )
  },

  'templates:delete': ({ id }, { store }) => {
    store.write(() => store.run('DELETE FROM templates WHERE id = ?', id))
  },
}
