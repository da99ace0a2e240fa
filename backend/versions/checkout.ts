import { mergeDiagrams, withErased } from '../../shared/merging/merge-diagrams'
import { mergeTexts } from '../../shared/merging/merge-texts'
import type { Item, ItemChange, ItemVersionSnapshot, Label } from '../../shared/records'
import { commonEnds } from '../../shared/text/common-ends'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { copyTitle } from '../items/create'
import { type ItemRow, isGated, readBody, readItem, requireItem } from '../items/rows'
import { takenBack } from '../items/take-back'
import { withUnseenLists } from '../items/unseen-changes'
import { changeItem, insertItem } from '../items/write'
import { boardsOf, remainingColumn } from '../kanban/boards'
import { bodyText } from '../texts/body-text'
import {
  addVersion,
  closeVersion,
  enterVersion,
  leaveVersion,
  newestVersion,
  type VersionRow,
} from './keep'
import { requireVersion } from './read'

// Puts an item back to one of its versions, which becomes the active one. The
// present state is kept first when no version holds it. `onlyText`: what else has changed since the
// version stays, and makes a new one with its text. Nobody looks at an old one then. `goneOnFrom`: the
// same for what has changed since the item went on from that older version.
export function activateVersion(
  context: Basis,
  id: string,
  { onlyText, goneOnFrom, pageId }: { onlyText: boolean; goneOnFrom?: string; pageId: string },
): Item {
  const { emit, settings, store } = context
  const version = requireVersion(store, id)
  let item = requireItem(store, version.item_id)
  if (isGated(context, item)) {
    throw new UserError('refusal.pageLockedRetry')
  }
  const newest = newestVersion(store, item.id)
  if (goneOnFrom && newest && item.active_version_id && newest.id !== item.active_version_id) {
    // By now he only looks at another one: what he did stands in the newest.
    activateVersion(context, newest.id, { onlyText: false, pageId })
    item = requireItem(store, item.id)
  }
  store.write(() => {
    if (onlyText) {
      closeVersion(context, item)
      changeItem(context, item.id, textOf(contentOf(version)))
      return
    }
    const change = contentOf(version)
    const older = goneOnFrom && contentOf(requireVersion(store, goneOnFrom))
    const whole = older
      ? withLaterWords(item, change, older, readBody(store, item.id))
      : change.body
    if (whole === null) {
      addVersion(context, item, 'named', null)
      const message = t(settings.onDevice().uiLocale, 'versionBanner.sinceKept')
      emit('app:toast', { level: 'warn', message }, pageId)
    } else if (item.active_version_id === null) addVersion(context, item, 'restore_point', null)
    leaveVersion(store, item)
    if (change.status && !boardsOf(context).hasColumn(item.project_id, change.status)) {
      delete change.status
    }
    changeItem(context, item.id, older ? withLaterChanges(item, change, older) : change, {
      keepVersion: false,
    })
    enterVersion(store, item.id, id)
    // It is the newest again, above what was typed.
    if (older) addVersion(context, requireItem(store, item.id), 'named', null)
    if (whole !== null && whole !== change.body) changeItem(context, item.id, { body: whole })
    store.run('UPDATE items SET updated_at = ? WHERE id = ?', context.now().toISOString(), item.id)
  })
  context.emit('items:changed', { projectId: item.project_id })
  return readItem(context, item.id)
}

function withLaterChanges(item: ItemRow, newer: ItemChange, older: ItemChange): ItemChange {
  const { labels, checklist } = newer
  const change = { ...takenBack(item, newer, older), labels, checklist, ...textOf(newer) }
  return withUnseenLists(item, change, older)
}

// What a key or two write, or take away, is a slip of whoever only read. Numbers are meant.
const SLIP = /^\D{1,2}$/

// The newer text with what was written or drawn since the item went on from the older one: on another computer, or
// here before it was noticed. Null: both don't fit together, or it would cost words of the newer one.
function withLaterWords(
  { body_format, type }: ItemRow,
  newer: ItemChange,
  older: ItemChange,
  now: string,
): string | null {
  const [began, wanted] = [older.body ?? '', newer.body ?? '']
  if (now === began) return wanted
  if (newer.body_format !== body_format || older.body_format !== body_format) return null
  const readText = (body: string) => bodyText(type, body_format, body)
  if (type !== 'diagram' && marksIn(began) === marksIn(now)) {
    const texts = [readText(began), readText(now)] as const
    const { start, end } = commonEnds(...texts)
    const changed = texts.map(text => text.slice(start, text.length - end))
    if (changed.includes('') && SLIP.test(changed.join(''))) return wanted
  }
  const both =
    type === 'diagram'
      ? mergeDiagrams(began, wanted, withErased(began, now))
      : mergeTexts(began, wanted, now, body_format)
  if (both === null) return null
  const wordsIn = (body: string) => [
    ...(readText(body).match(/[\p{L}\p{N}]+/gu) ?? []),
    ...(body.match(FILES) ?? []),
  ]
  const left = new Map<string, number>()
  for (const word of wordsIn(both)) left.set(word, (left.get(word) ?? 0) + 1)
  for (const word of wordsIn(wanted)) left.set(word, (left.get(word) ?? 0) - 1)
  return [...left.values()].every(count => count >= 0) ? both : null
}

// Pictures, attached files and drawings.
const FILES = / data-[a-z]+-id="[^"]+/g

// Ticks, pictures and frames: what a page holds beside its lines. Code stands in a mark, too.
function marksIn(body: string): string {
  const text = body.replace(/ data-source="[^"]*"/g, '')
  return (text.match(/<(?!\/?(?:p|br)\b)[^<>]*>/g) ?? []).join('')
}

export function restoreAsCopy(
  context: Basis,
  id: string,
  copiedText: (context: Basis, body: string) => string,
): Item {
  const { store } = context
  const version = requireVersion(store, id)
  const item = requireItem(store, version.item_id)
  if (item.locked) {
    throw new UserError('refusal.lockedRestoreCopy')
  }
  const content = contentOf(version)
  const copy = insertItem(context, {
    ...content,
    type: item.type,
    title: copyTitle(context, version.title, item.project_id),
    body: copiedText(context, version.body),
    project_id: item.project_id,
    status: remainingColumn(context, item.project_id, content.status ?? item.status),
    priority: content.priority ?? item.priority,
    on_board: item.on_board === 1,
    sidebar_folder_id: item.sidebar_folder_id,
  })
  context.emit('items:changed', { projectId: item.project_id })
  return readItem(context, copy.id)
}

const textFields = ['body', 'body_format', 'language', 'lang_pinned'] as const

function textOf(content: ItemChange): ItemChange {
  return Object.fromEntries(
    textFields.flatMap(field => (content[field] === undefined ? [] : [[field, content[field]]])),
  )
}

// What of a version goes back into an item. Project, place and recurrence stay.
function contentOf(version: VersionRow & { body: string }): ItemChange {
  const { tags, project_id, language, lang_pinned, ...properties } = JSON.parse(
    version.snapshot,
  ) as ItemVersionSnapshot
  return {
    ...properties,
    title: version.title,
    body: version.body,
    status: version.status ?? undefined,
    labels: labelsOf(properties.labels, tags),
    body_format: properties.body_format ?? 'html',
    // Without a language of its own the version leaves language and pin as they are.
    ...(language !== undefined && { language, lang_pinned: lang_pinned ?? false }),
  }
}

// Old versions hold tags, which became labels.
function labelsOf(labels?: Label[], tags?: string[]): Label[] | undefined {
  if (!tags?.length) return labels
  const known = new Set(labels?.map(label => label.name.toLowerCase()))
  const added = tags.filter(tag => tag.trim() !== '' && !known.has(tag.toLowerCase()))
  return [...(labels ?? []), ...added.map(name => ({ name, color: '#64748b' }))]
}
