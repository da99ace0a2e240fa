import type { Item } from '../../../shared/records'
import { foldCase } from '../../../shared/text/fold-letters'
import { matchSlashCommands, type SlashCommand } from '../commands/slash-commands'

// What the text before the caret asks for: a command at its very beginning, or an item that the
// assistant should read.
export interface Asked {
  kind: Suggestion['kind']
  query: string
  // Where it begins.
  at: number
}

export type Suggestion = { kind: 'command'; command: SlashCommand } | { kind: 'item'; item: Item }

const COMMAND = /^\/(\S*)$/
// Not within a word: that is an address.
const MENTION = /(?:^|[\s([{«"'])@([\p{L}\p{N}\s._-]*)$/u

const SUGGESTION_LIMIT = 8

export function askedBefore(text: string): Asked | null {
  const command = COMMAND.exec(text)?.[1]
  if (command !== undefined) return { kind: 'command', query: command, at: 0 }
  const query = MENTION.exec(text)?.[1]
  return query === undefined ? null : { kind: 'item', query, at: text.length - query.length - 1 }
}

export function suggestionsFor(
  asked: Asked,
  items: readonly Item[],
  pinned: readonly string[],
): Suggestion[] {
  if (asked.kind === 'command') {
    return matchSlashCommands(asked.query).map(command => ({ kind: 'command', command }))
  }
  return findUnpinned(items, pinned, asked.query).map(item => ({ kind: 'item', item }))
}

export function findUnpinned(
  items: readonly Item[],
  pinned: readonly string[],
  query: string,
): Item[] {
  const wanted = foldCase(query.trim())
  const found: Item[] = []
  for (const item of items) {
    if (found.length === SUGGESTION_LIMIT) break
    if (!pinned.includes(item.id) && foldCase(item.title).includes(wanted)) found.push(item)
  }
  return found
}
