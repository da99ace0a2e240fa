import { type EditorState, Plugin, PluginKey } from 'prosemirror-state'
import type { TableRect } from 'prosemirror-tables'
import { OUTSIDE_TR } from '../../core/transaction-metas'
import { isRowHidden } from '../contents/filter-plugin'
import { safeSelectedRect } from '../contents/table-place'

// Nobody has seen by then what another hand has put below him.
const UNSEEN_MS = 500

// Until when the row with the caret is still the last one for the user.
const lastUntil = new PluginKey<number>('last-row')

export function lastRowPlugin(): Plugin {
  return new Plugin({
    key: lastUntil,
    state: {
      init: () => 0,
      apply(tr, until: number, before) {
        if (!tr.docChanged || !tr.getMeta(OUTSIDE_TR) || Date.now() < until) return until
        const rect = safeSelectedRect(before)
        return rect && isLastRow(before, rect) ? Date.now() + UNSEEN_MS : until
      },
    },
  })
}

export function isLastRow(state: EditorState, rect: TableRect): boolean {
  if (Date.now() < (lastUntil.getState(state) ?? 0)) return true
  const isShown = (row: number) => !isRowHidden(state, rect.tableStart - 1, row)
  for (let row = rect.bottom; row < rect.map.height; row++) if (isShown(row)) return false
  return true
}
