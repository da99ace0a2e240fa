/*
 * Turns a proposed action into the texts that stand on its card, in a batch and in the notice
 * after it was applied, and tells which actions can go through a batch. The functions keep no
 * state: each picks its wording by the kind of action, which also narrows the type to the fields
 * that this kind has.
 */
import type { AssistantAction } from '../../../shared/assistant/schemas'
import type { Translate } from '../../../shared/translate'
import type { Proposal } from './action-title'

// What the cards say of a proposed change.

// All of them can be undone at once. Null empties a body: that counts as a change of it.
export function batchSupported(actions: readonly AssistantAction[]): boolean {
  // Tests for the key and not its value, so `body: null` rules a batch out just as a string does.
  // A new project rules it out too, and an empty list passes.
  return actions.every(
    action =>
      action.action === 'create_item' ||
      (action.action === 'update_item' && !('body' in action.fields)),
  )
}

// `target`: what the item that would change is called.
export function batchTitle(action: AssistantAction, t: Translate, target?: string): string {
  switch (action.action) {
    case 'create_item':
      return t('action.createTitle', { title: action.title })
    case 'update_item':
      // Without a known title the raw id stands in, and without the quotes.
      return t('action.updateTitle', { id: target ? `«${target}»` : action.id })
    case 'create_project':
      return t('action.createTitle', { title: action.name })
  }
}

// What was done.
export function doneText([first, ...others]: readonly Proposal[], n: number, t: Translate): string {
  // The count is used for several proposals and for none. Three proposals with n = 2 read as 2
  // applied. A single one is named instead, and n is ignored.
  if (!first || others.length > 0) return t('action.appliedCount', { n })
  const { action, title = '' } = first
  if (action.action === 'update_item') return t('action.updated', { title })
  return t('action.created', {
    title: action.action === 'create_item' ? action.title : action.name,
  })
}

export function cardTitle(action: AssistantAction, t: Translate, target?: string): string {
  switch (action.action) {
    case 'create_item':
      return action.title
    case 'update_item':
      return t('action.update', { id: target ? `«${target}»` : action.id })
    case 'create_project':
      return action.name
  }
}

export function cardSubtitle(action: AssistantAction, t: Translate): string {
  switch (action.action) {
    case 'create_item':
      return newItemSubtitle(action, t)
    case 'update_item': {
      const { body, ...others } = action.fields
      // A body given as text is left out, since the card shows it in a block of its own. A null
      // body stays: `{ title: 'A', body: null }` is printed whole, while with the body 'x' only
      // `{"title":"A"}` remains.
      return JSON.stringify(typeof body === 'string' ? others : action.fields)
    }
    case 'create_project':
      return action.goal ?? ''
  }
}

// Null: the change leaves the labels alone.
export function actionLabels(action: AssistantAction): readonly string[] | null {
  // An empty list passes through `??` and stays distinct from null: it is a change that sets no
  // labels.
  if (action.action === 'create_item') return action.labels ?? null
  return action.action === 'update_item' ? (action.fields.labels ?? null) : null
}

function newItemSubtitle(
  item: Extract<AssistantAction, { action: 'create_item' }>,
  t: Translate,
): string {
  // The due date wins over the scheduled one. A diagram shows neither, a task without both says
  // so, and a page just leaves the date out.
  const date = item.due_date ?? item.scheduled_at
  if (item.type === 'diagram') return t('action.typeDiagram')
  if (item.type === 'task') return `${t('action.typeTask')} · ${date ?? t('action.noDue')}`
  const page = t(item.body_format === 'text' ? 'action.pageCode' : 'action.page')
  return date ? `${page} · ${date}` : page
}
