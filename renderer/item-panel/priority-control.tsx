/*
 * Shows the priority of one item, or of several at once, on a chip or an icon, and offers the
 * levels in a popover. The value is looked up in the settings for the trigger, while the list is
 * built from the normalized settings; a choice goes to the parent as the level's id, and the
 * parent's new value then moves the mark.
 */
import { Minus } from 'lucide-react'
import {
  getPriorityLevel,
  normalizePrioritySettings,
  type PrioritySettings,
} from '../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../shared/board/priority-labels'
import {
  cn,
  DynamicIcon,
  ICON_MD,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  Popover,
  useT,
} from '../ui'
import { PropertyChip, PropertyChipTrigger, PropertyIconTrigger } from './controls/property-chip'
import { localizedPriorityLabel } from './priority'

interface PriorityControlProps {
  // Null: several items that differ.
  value: string | null
  priorities: PrioritySettings
  onChange(id: string): void
  trigger?: 'chip' | 'icon'
}

export function PriorityControl(props: PriorityControlProps) {
  const { value, priorities, onChange, trigger = 'chip' } = props
  const t = useT()
  // Undefined in two cases: the items differ, or the id matches no level any more. The name and
  // the icon below tell them apart by asking for null again.
  const level = value === null ? undefined : getPriorityLevel(priorities, value)
  const name =
    value === null ? t('priorityControl.label') : localizedPriorityLabel(priorities, value, t)
  // A level may have no icon. The chip then shows its name alone, and the icon trigger shows '!'
  // so that it isn't blank; items that differ get a dash there.
  const glyph = level?.icon && (
    <DynamicIcon aria-hidden name={level.icon} size={ICON_MD} color={level.color} />
  )
  return (
    <Popover
      label={t('priorityControl.label')}
      trigger={
        trigger === 'icon' ? (
          <PropertyIconTrigger title={name}>
            {value === null ? <Minus aria-hidden size={ICON_MD} /> : glyph || '!'}
          </PropertyIconTrigger>
        ) : (
          <PropertyChipTrigger property={value === null ? undefined : t('priorityControl.label')}>
            <PropertyChip empty={value === null} accent={level?.emphasis ? level.color : undefined}>
              {glyph}
              <span className="truncate">{name}</span>
            </PropertyChip>
          </PropertyChipTrigger>
        )
      }
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend */}
      <div role="group" aria-label={t('priorityControl.label')}>
        {normalizePrioritySettings(priorities).levels.map(each => (
          <button
            key={each.id}
            type="button"
            aria-pressed={each.id === value}
            className={cn(MENU_ITEM_CLASS, each.id === value && MENU_SELECTED_CLASS)}
            onClick={() => onChange(each.id)}
          >
            {each.icon && (
              <DynamicIcon aria-hidden name={each.icon} size={ICON_MD} color={each.color} />
            )}
            {localizedPriorityLevelLabel(each, t)}
          </button>
        ))}
      </div>
    </Popover>
  )
}
