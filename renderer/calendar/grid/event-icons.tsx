import { Repeat } from 'lucide-react'
import { useAppStore } from '../../shell'
import { DynamicIcon } from '../../ui'

// The pictures that events refer to: drawn once, however many events there are.

export const REPEAT_ICON_ID = 'calendar-icon-repeat'

export function priorityIconId(priorityId: string): string {
  return `calendar-icon-priority-${priorityId}`
}

export function EventIcons() {
  const { levels } = useAppStore(state => state.priorities)
  return (
    <div hidden>
      <Repeat id={REPEAT_ICON_ID} size={10} />
      {levels.map(
        ({ id, icon, emphasis }) =>
          emphasis && <DynamicIcon key={id} id={priorityIconId(id)} name={icon} size={10} />,
      )}
    </div>
  )
}
