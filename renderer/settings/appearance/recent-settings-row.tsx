/*
 * Lets the user set how many recent documents are listed and of which types. It holds no state:
 * each click reports a patch with the one field that changed, and the parent merges it into the
 * rest. The number can come from a preset or the free field, both of which write the same limit.
 */
import type { MessageKey } from '../../../shared/messages'
import type { ItemType } from '../../../shared/records'
import type { RecentSettings } from '../../../shared/settings/record'
import { cn, useT } from '../../ui'
import { ToggleChip } from '../choices'
import { NumberField } from '../number-field'
import { Field } from '../widgets'

/**
 * A limit that is not among these, such as 12, marks no chip; the number field gets the accent
 * border instead.
 */
const LIMIT_PRESETS = [5, 7, 10, 15]
const LIMIT_MIN = 1
const LIMIT_MAX = 50

/**
 * The order here is that of the chips and also that of the list that toggledType reports.
 */
const TYPES: readonly { type: ItemType; labelKey: MessageKey }[] = [
  { type: 'note', labelKey: 'recentSettings.typeNote' },
  { type: 'diagram', labelKey: 'recentSettings.typeDiagram' },
  { type: 'task', labelKey: 'recentSettings.typeTask' },
]

interface RecentSettingsRowProps {
  value: RecentSettings
  onChange(patch: Partial<RecentSettings>): void
}

// What the sidebar's list of recent documents holds.
export function RecentSettingsRow({ value, onChange }: RecentSettingsRowProps) {
  const t = useT()
  return (
    <div className="setting-row flex-wrap gap-x-8">
      <Field label={t('recentSettings.countHeading')}>
        <div className="flex gap-1">
          {LIMIT_PRESETS.map(limit => (
            <ToggleChip
              key={limit}
              isChosen={value.limit === limit}
              onClick={() => onChange({ limit })}
            >
              {limit}
            </ToggleChip>
          ))}
          <NumberField
            ariaLabel={t('recentSettings.customCount')}
            min={LIMIT_MIN}
            max={LIMIT_MAX}
            value={value.limit}
            onChange={limit => onChange({ limit })}
            className={cn('ml-1 w-14', !LIMIT_PRESETS.includes(value.limit) && 'border-accent')}
          />
        </div>
      </Field>
      <Field label={t('recentSettings.typesHeading')}>
        <div className="flex gap-1">
          {TYPES.map(({ type, labelKey }) => (
            <ToggleChip
              key={type}
              isChosen={value.types.includes(type)}
              onClick={() => onChange({ types: toggledType(value.types, type) })}
            >
              {t(labelKey)}
            </ToggleChip>
          ))}
        </div>
      </Field>
    </div>
  )
}

// In the order of the chips; the last one stays on.
function toggledType(types: readonly ItemType[], toggled: ItemType): ItemType[] {
  // Keeps a type if exactly one of the two holds: it was on, or it is the one toggled. With only
  // task on, toggling note gives note, task. Toggling task instead leaves nothing, so the old list
  // is returned as a copy and task stays on.
  const left = TYPES.map(({ type }) => type).filter(
    type => types.includes(type) !== (type === toggled),
  )
  return left.length > 0 ? left : [...types]
}
