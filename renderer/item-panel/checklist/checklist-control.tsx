import { SquareCheckBig } from 'lucide-react'
import type { ChecklistItem } from '../../../shared/records'
import { cn, ICON_MD, Popover, useT } from '../../ui'
import { PropertyIconTrigger } from '../controls/property-chip'
import { getChecklistProgress } from './checklist'
import { ChecklistEditor } from './checklist-editor'

interface ChecklistControlProps {
  value: readonly ChecklistItem[] | undefined
  onChange(list: ChecklistItem[]): void
}

export function ChecklistControl({ value, onChange }: ChecklistControlProps) {
  const t = useT()
  const { done, total } = getChecklistProgress(value)
  return (
    <Popover
      label={t('checklistControl.label')}
      contentClassName="w-[280px] p-2"
      trigger={
        <PropertyIconTrigger
          title={total > 0 ? t('board.checklist', { done, total }) : t('checklistControl.addTitle')}
          className={cn(
            done > 0 && (done === total ? 'text-success hover:text-success' : 'text-accent'),
          )}
        >
          <SquareCheckBig aria-hidden size={ICON_MD} />
        </PropertyIconTrigger>
      }
    >
      <ChecklistEditor value={value} onChange={onChange} />
    </Popover>
  )
}
