/*
 * Shows the labels an action carries as a wrapping line of chips, with a heading of its own for an
 * update.
 */
import type { AssistantAction } from '../../../shared/assistant/schemas'
import { useT } from '../../ui'
import { actionLabels } from './action-texts'

export function LabelsLine({ action }: { action: AssistantAction }) {
  const t = useT()
  const labels = actionLabels(action)
  // An empty list passes here and is shown as a text that says so; a missing one gives no line.
  if (!labels) return null
  return (
    <small className="flex flex-wrap items-center gap-1 text-chrome-xs text-subtle">
      {t(action.action === 'update_item' ? 'action.labelsReplace' : 'action.labels')}{' '}
      {labels.length === 0
        ? t('action.labelsNone')
        : labels.map(name => (
            <span key={name} dir="auto" className="chat-label">
              {name}
            </span>
          ))}
    </small>
  )
}
