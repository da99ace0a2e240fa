import type { MessageKey } from '../../../shared/messages'
import { foldCase } from '../../../shared/text/fold-letters'
import type { PaletteContext } from '../../shell'
import { COMMAND_GROUP_LABEL_KEYS, COMMAND_GROUP_ORDER } from './command-order'
import type { PaletteCommand } from './palette-commands'

export interface PaletteRow {
  command: PaletteCommand
  // On the first row of each group.
  groupLabel: MessageKey | null
}

// The letters of the query, in their order: "нов стр" finds "Новая страница".
export function commandMatches(title: string, query: string): boolean {
  const text = foldCase(title)
  let from = 0
  for (const letter of foldCase(query)) {
    if (letter === ' ') continue
    const at = text.indexOf(letter, from)
    if (at < 0) return false
    from = at + letter.length
  }
  return true
}

// What is found by a keyword alone follows what is found by its name, within each group.
export function filterCommands(
  commands: readonly PaletteCommand[],
  query: string,
  context: PaletteContext,
): PaletteCommand[] {
  const words = foldCase(query)
  const offered = commands.filter(command => command.isApplicable?.(context) ?? true)
  const named = offered.filter(({ title }) => commandMatches(title, query))
  const others = offered.filter(
    command =>
      !named.includes(command) && command.keywords?.some(word => foldCase(word).includes(words)),
  )
  const found = [...named, ...others]
  return COMMAND_GROUP_ORDER.flatMap(group => found.filter(command => command.group === group))
}

// Letters that lie apart are found in many names: "версии" in "Развернуть страницу (скрыть панели)".
// The first name that has the words themselves is the one that is meant.
export function likelyRow(rows: readonly PaletteRow[], query: string): number {
  const words = foldCase(query).split(' ')
  const hasWords = ({ command }: PaletteRow) =>
    words.every(word => foldCase(command.title).includes(word))
  return Math.max(rows.findIndex(hasWords), 0)
}

export function buildPaletteRows(commands: readonly PaletteCommand[]): PaletteRow[] {
  return commands.map((command, index) => ({
    command,
    groupLabel:
      command.group === commands[index - 1]?.group ? null : COMMAND_GROUP_LABEL_KEYS[command.group],
  }))
}
