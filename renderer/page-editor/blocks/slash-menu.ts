/*
 * Keeps the state of the slash menu in a ProseMirror plugin and carries out the chosen command.
 * After a change of text or selection the plugin looks for a slash at the start of the caret's
 * line, and stores its range, the query behind it and the selected index. Keys, hovering and
 * losing the focus change that state through metadata on transactions, under the plugin's key. The
 * index counts in the filtered list, so whoever reads it has to filter by the stored query first.
 * Applying a command removes the typed text and closes the menu before the command runs.
 */
import type { Node } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { foldCase } from '../../../shared/text/fold-letters'
import { translateCached } from '../../ui'
import { strayLineBreak } from '../core/document-rules'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import { isInTableContext } from '../input/list-commands'
import { BLOCK_CATALOG, type BlockActions, type BlockCatalogEntry } from './block-catalog'

// A slash at the start of a line opens the list of blocks; what follows it narrows the list.

export interface NoteSlashCommand extends Pick<BlockCatalogEntry, 'id' | 'group' | 'keywords'> {
  label: string
  hint: string | null
  run(): void
}

/**
 * Positions in the document, not offsets in the line; from to to is exactly what applySlashCommand
 * deletes.
 */
export interface SlashMatch {
  // The slash.
  from: number
  // The caret.
  to: number
  query: string
}

export interface SlashMenuState extends SlashMatch {
  selectedIndex: number
}

export const SLASH_LIST_ID = 'slash-menu'
export const slashOptionId = (index: number) => `${SLASH_LIST_ID}-${index}`

export const slashPluginKey = new PluginKey<SlashMenuState | null>('zelkoraSlash')

/**
 * Marks the transaction it is given, so that closing can travel with another change, as in
 * applySlashCommand.
 */
function closeSlashPlugin(tr: Transaction): Transaction {
  return tr.setMeta(slashPluginKey, 'closed')
}

export function setSlashSelectedIndex(tr: Transaction, selectedIndex: number): Transaction {
  return tr.setMeta(slashPluginKey, { selectedIndex })
}

/**
 * A catalog entry without an action here is left out, so the menu offers nothing that cannot run.
 */
export function buildSlashCommands(actions: BlockActions): NoteSlashCommand[] {
  return BLOCK_CATALOG.flatMap(({ id, group, keywords, labelKey, hintKey }) => {
    const run = actions[id]
    const label = translateCached(labelKey)
    const hint = hintKey ? translateCached(hintKey) : null
    return run ? [{ id, group, keywords, label, hint, run }] : []
  })
}

// Best first, otherwise as in the catalog.
export function filterSlashCommands(
  commands: readonly NoteSlashCommand[],
  query: string,
): readonly NoteSlashCommand[] {
  const wanted = foldCase(query.trim())
  if (wanted === '') return commands
  // A name that starts with the query scores 2, one that has its letters in order scores 1, and
  // others drop out. For "heading", "he" gives 2 and "hd" gives 1.
  const ranked = commands.map(command => {
    const names = [command.label, ...command.keywords].map(foldCase)
    const isStart = names.some(name => name.startsWith(wanted))
    const isWithin = isStart || names.some(name => subseq(name, wanted))
    return { command, score: Number(isStart) + Number(isWithin) }
  })
  // The sort is stable, which keeps the catalog's order among equal scores.
  return ranked
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ command }) => command)
}

/**
 * Walks the haystack once and moves on in the needle at each hit: "hdg" is found in "heading",
 * "gh" is not.
 */
function subseq(haystack: string, needle: string): boolean {
  let at = 0
  for (const sign of haystack) {
    if (sign === needle[at]) at += 1
  }
  return at >= needle.length
}

/**
 * There is a match only for a bare caret at the end of its line, outside code, with a slash first
 * and no white space up to the caret. With "/h2" and the caret at 14 it gives from 11, to 14 and
 * the query "h2".
 */
function getSlashMatch({ selection }: EditorState): SlashMatch | null {
  const { $from, empty } = selection
  const { parent, parentOffset } = $from
  if (!empty || !parent.isTextblock || parent.type.spec.code) return null
  // Each inline leaf counts as one character, the size it has in the document. So the length of
  // the line can be taken off the caret's position.
  const textOf = (from: number, to: number) => parent.textBetween(from, to, null, '\ufffc')
  const line = textOf(lineStartOffset(parent, parentOffset), parentOffset)
  const isAtEnd = lineEndOffset(parent, parentOffset) === parentOffset
  if (!isAtEnd || !/^\/\S*$/.test(line)) return null
  return { from: $from.pos - line.length, to: $from.pos, query: line.slice(1) }
}

/**
 * A line runs between hard breaks, not over the whole block. The last break that ends at or before
 * the caret wins; without one the line starts at 0.
 */
function lineStartOffset(block: Node, offset: number): number {
  let start = 0
  block.forEach((child, at) => {
    const end = at + child.nodeSize
    if (child.type.name === 'hard_break' && end <= offset) start = end
  })
  return start
}

/**
 * The first break at or after the caret, or else the end of the block.
 */
function lineEndOffset(block: Node, offset: number): number {
  let end = block.content.size
  block.forEach((child, at) => {
    if (child.type.name === 'hard_break' && at >= offset) end = Math.min(end, at)
  })
  return end
}

export function slashMenuPlugin(getCommands: () => readonly NoteSlashCommand[]): Plugin {
  return new Plugin<SlashMenuState | null>({
    key: slashPluginKey,
    state: {
      init: () => null,
      apply(tr, before, _old, state) {
        const meta: 'closed' | { selectedIndex: number } | undefined = tr.getMeta(slashPluginKey)
        // A closed menu stays closed until the user does something.
        if (!meta && !tr.docChanged && !tr.selectionSet) return before
        // What comes from elsewhere, a caret or a text, opens none: the next Enter would take the
        // slash for a command.
        const root: Transaction = tr.getMeta('appendedTransaction') ?? tr
        if (!before && root.getMeta(SCROLL_SUPPRESS_TR)) return null
        const match = meta === 'closed' ? null : getSlashMatch(state)
        if (!match) return null
        const isSame = before?.query === match.query && before.from === match.from
        // A changed query gives another list, in which the old index would point at a different
        // command; it starts again at the first, which is the best match.
        const kept = isSame ? before.selectedIndex : 0
        return { ...match, selectedIndex: meta && meta !== 'closed' ? meta.selectedIndex : kept }
      },
    },
    props: {
      // Tells assistive technology which option is active while the focus stays in the text.
      // Without matching commands no list is drawn, so there is no id to refer to.
      attributes(state): Record<string, string> {
        const menu = slashPluginKey.getState(state)
        const isEmpty = !menu || filterSlashCommands(getCommands(), menu.query).length === 0
        if (isEmpty) return {}
        return {
          'aria-controls': SLASH_LIST_ID,
          'aria-activedescendant': slashOptionId(menu.selectedIndex),
        }
      },
      handleDOMEvents: {
        // It would lie over the dialog, or the calendar, that one goes to. Whoever looks into another
        // program comes back to it.
        blur(view) {
          const isOpen = slashPluginKey.getState(view.state) && document.hasFocus()
          if (isOpen) view.dispatch(closeSlashPlugin(view.state.tr))
        },
      },
      handleKeyDown(view, event) {
        const menu = slashPluginKey.getState(view.state)
        // While an input method composes, Enter and the arrows belong to it.
        if (!menu || view.composing) return false
        const commands = filterSlashCommands(getCommands(), menu.query)
        // Undefined when nothing matches; Enter and Tab then do what they otherwise do in the
        // text.
        const selected = commands[menu.selectedIndex]
        const { key } = event
        if (key === 'Escape') {
          // The menu is what this key closes, not the page behind it.
          event.stopPropagation()
          view.dispatch(closeSlashPlugin(view.state.tr))
          return true
        }
        if (key === 'ArrowDown' || key === 'ArrowUp') {
          if (commands.length === 0) return false
          // Going up is a step of length minus one, which avoids a negative remainder: from 0
          // among 5 commands, (0 + 4) % 5 is 4, the last.
          const step = key === 'ArrowDown' ? 1 : commands.length - 1
          const next = (menu.selectedIndex + step) % commands.length
          view.dispatch(setSlashSelectedIndex(view.state.tr, next))
          return true
        }
        // In a cell a lone slash says "none", and Tab goes on, unless another block was chosen.
        const isValue = menu.query === '' && menu.selectedIndex === 0
        if (key === 'Tab' && isValue && isInTableContext(view.state.selection.$from)) return false
        return (key === 'Enter' || key === 'Tab') && selected !== undefined
          ? applySlashCommand(view, selected)
          : false
      },
    },
  })
}

/**
 * Returns false when the menu is closed, since there is then no range to delete.
 */
export function applySlashCommand(view: EditorView, command: NoteSlashCommand): boolean {
  const menu = slashPluginKey.getState(view.state)
  if (!menu) return false
  const tr = view.state.tr.delete(menu.from, menu.to)
  // The deletion starts at this position, so it still holds in the changed document.
  const $line = tr.doc.resolve(menu.from)
  if (strayLineBreak($line.parent)) tr.delete($line.start(), $line.end())
  // Must come before run: the command reads the view's state, and would otherwise find the slash
  // and its query still in the block.
  view.dispatch(closeSlashPlugin(tr))
  command.run()
  return true
}
