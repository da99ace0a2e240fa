/*
 * Shows an item's labels on a trigger, a chip or an icon, and opens the picker in a popover to
 * change them. Apart from the trigger's kind, all props go on to the picker unchanged, so the
 * changes reach the parent directly from there.
 */
import { Tag } from 'lucide-react'
import { cn, ICON_MD, Popover, useT } from '../../ui'
import { PropertyChip, PropertyChipTrigger, PropertyIconTrigger } from '../controls/property-chip'
import { LabelPicker, type LabelPickerProps, LabelPill } from './label-picker'

/**
 * With five labels the chip shows two pills and a count of three.
 */
const SHOWN = 2

export function LabelsControl({
  trigger = 'chip',
  ...picker
}: LabelPickerProps & { trigger?: 'chip' | 'icon' }) {
  const t = useT()
  const { value = [] } = picker
  // Serves as the tooltip and as the test for having labels: an empty string makes the trigger
  // fall back to the general caption and the chip to its empty look.
  const names = value.map(label => label.name).join(', ')
  return (
    <Popover
      label={t('labelsControl.labels')}
      contentClassName="w-60 p-2"
      trigger={
        trigger === 'icon' ? (
          <PropertyIconTrigger
            title={names || t('labelsControl.labels')}
            className={cn(names && 'text-accent')}
          >
            <Tag aria-hidden size={ICON_MD} />
          </PropertyIconTrigger>
        ) : (
          <PropertyChipTrigger {...(names && { title: names, 'aria-label': names })}>
            {/* A long name leaves room for the other. */}
            <PropertyChip empty={!names} className={cn(value.length > 1 && '*:max-w-20')}>
              {names ? (
                <>
                  {value.slice(0, SHOWN).map(label => (
                    <LabelPill key={label.name} label={label} />
                  ))}
                  {value.length > SHOWN && (
                    <span className="shrink-0 text-subtle">
                      {t('labelsControl.more', { count: value.length - SHOWN })}
                    </span>
                  )}
                </>
              ) : (
                t('labelsControl.labels')
              )}
            </PropertyChip>
          </PropertyChipTrigger>
        )
      }
    >
      <LabelPicker {...picker} />
    </Popover>
  )
}
