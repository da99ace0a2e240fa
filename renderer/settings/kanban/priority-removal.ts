import type { PriorityLevel } from '../../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../../shared/board/priority-labels'
import { taskCount } from '../../item-panel'
import { confirmAction } from '../../shell'
import { translateCached as t } from '../../ui'
import { readStoredItems } from './stored-items'

// Tasks lose a priority that is removed, and a new one of the same name doesn't bring it back:
// the user is asked, unless it is certain that no task has it.
export async function mayRemovePriorities(levels: readonly PriorityLevel[]): Promise<boolean> {
  if (levels.length === 0) return true
  const ids = new Set(levels.map(({ id }) => id))
  const items = await readStoredItems()
  const tasks = items?.filter(item => item.type === 'task' || item.on_board)
  const count = tasks?.filter(({ priority }) => ids.has(priority)).length
  if (count === 0) return true
  const names = levels.map(level => localizedPriorityLevelLabel(level, t)).join(', ')
  const answer = await confirmAction({
    title: t('prioritySettings.removeTitle'),
    message:
      count === undefined
        ? t('prioritySettings.removeMessageUncounted', { names })
        : t('prioritySettings.removeMessage', { names, tasks: taskCount(count, 'genitive') }),
    confirmLabel: t('prioritySettings.removeConfirm'),
    destructive: true,
  })
  return answer === true
}
