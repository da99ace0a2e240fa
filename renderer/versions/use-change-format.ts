/*
 * Turns the ids in a property change into the names the user sees, from the current settings and
 * language. The result stays the same object until one of those changes, so it can serve as a
 * dependency.
 */
import { useMemo } from 'react'
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import { ARCHIVED_STATUS } from '../../shared/board/columns'
import { localizedPriorityLabel } from '../item-panel'
import { useAppStore } from '../shell'
import { useLocaleTag, useT } from '../ui'
import type { ChangeFormat } from './version-changes'

// How the board and its settings call what a change is about.
export function useChangeFormat(): ChangeFormat {
  const t = useT()
  const locale = useLocaleTag()
  const columns = useAppStore(state => state.kanban.columns)
  const priorities = useAppStore(state => state.priorities)
  return useMemo(
    () => ({
      t,
      locale,
      // The archive is asked for first, apart from the columns. An id without a column, such as
      // that of a removed one, is shown as it is.
      statusLabel(id) {
        if (id === ARCHIVED_STATUS) return t('kanban.archived')
        const column = columns.find(each => each.id === id)
        return column ? kanbanColumnLabel(column, t) : id
      },
      priorityLabel: id => localizedPriorityLabel(priorities, id, t),
    }),
    [t, locale, columns, priorities],
  )
}
