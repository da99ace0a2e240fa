/*
 * Puts the checklist editor in a popover behind an icon button whose title and colour tell the
 * progress. The props go on to the editor as they came.
 */
import { SquareCheckBig } from 'lucide-react'
import { cn, ICON_MD, Popover, useT } from '../../ui'
import { PropertyIconTrigger } from '../controls/property-chip'
import { getChecklistProgress } from './checklist'
import { ChecklistEditor, type ChecklistEditorProps } from './checklist-editor'

export function ChecklistControl(props: ChecklistEditorProps) {
  const t = useT()
  // An undefined list counts as 0 of 0: the title offers adding, and the icon keeps its plain
  // colour.
  const { done, total } = getChecklistProgress(props.value)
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
      <ChecklistEditor {...props} />
    </Popover>
  )
}
