/*
 * Settings for the last column of the board: show it, hide it, or hide only what has been done for
 * longer than some days. The single value `kanbanDoneDisplay` drives two switches: the first
 * chooses between 'hideColumn' and showing, the second, present only while the column shows,
 * between 'show' and 'hideOlderThan'. The row with the days belongs to 'hideOlderThan' alone. No
 * state is kept here: values come from `settings`, and each action goes out through `change`.
 */
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import {
  KANBAN_DONE_HIDE_DAYS_PRESETS,
  resolveKanbanDoneDisplay,
  resolveKanbanDoneHideDays,
} from '../../../shared/board/done-display'
import { useAppStore } from '../../shell'
import { cn, useT } from '../../ui'
import { ToggleChip } from '../choices'
import { NumberField } from '../number-field'
import type { TabProps } from '../tabs'
import { Field, Hint, SettingsSection, SettingsSwitchRow } from '../widgets'

const MAX_DAYS = 365
/**
 * Typed as plain numbers, so that `includes` accepts any number of days and not just the presets.
 */
const PRESETS: readonly number[] = KANBAN_DONE_HIDE_DAYS_PRESETS

export function DoneColumnSettings({ settings, change }: Pick<TabProps, 'settings' | 'change'>) {
  const t = useT()
  // Found by its position, not by an id. With no columns it is undefined, and the name in the hint
  // stays empty.
  const doneColumn = useAppStore(state => state.kanban.columns.at(-1))
  const display = resolveKanbanDoneDisplay(settings.kanbanDoneDisplay)
  // The number field uses the same resolver for typed input, so stored and typed values follow one
  // rule.
  const days = resolveKanbanDoneHideDays(settings.kanbanDoneHideDays)
  // With 'hideOlderThan' both switches are on. Turning the first off stores 'hideColumn', and
  // turning it on again stores 'show', so the age limit has to be switched on anew; the number of
  // days is a setting of its own and survives this.
  const isShown = display !== 'hideColumn'
  // Shared by the chips and the field. A number outside the presets leaves every chip unchosen,
  // and the field gets the accent border instead.
  const setDays = (kanbanDoneHideDays: number) => change({ kanbanDoneHideDays })
  return (
    <SettingsSection title={t('settings.doneOnBoard')}>
      <Hint className="mb-1.5">
        {t('settings.doneColumnPrefix')}
        <strong className="font-strong text-fg wrap-anywhere">
          {doneColumn && (kanbanColumnLabel(doneColumn, t) || doneColumn.id)}
        </strong>{' '}
        {t('settings.doneColumnSuffix')}
      </Hint>
      <SettingsSwitchRow
        label={t('settings.showDoneColumn')}
        hint={t(isShown ? 'settings.showDoneColumnHintOn' : 'settings.showDoneColumnHintOff')}
        checked={isShown}
        onCheckedChange={isOn => change({ kanbanDoneDisplay: isOn ? 'show' : 'hideColumn' })}
      />
      {isShown && (
        <SettingsSwitchRow
          label={t('settings.hideOldDone')}
          hint={t('settings.hideOldDoneHint')}
          checked={display === 'hideOlderThan'}
          onCheckedChange={isOn => change({ kanbanDoneDisplay: isOn ? 'hideOlderThan' : 'show' })}
        />
      )}
      {display === 'hideOlderThan' && (
        <div className="setting-row">
          <Field label={t('settings.hideOlderThan')}>
            <div className="flex flex-wrap items-center gap-1">
              {PRESETS.map(preset => (
                <ToggleChip
                  key={preset}
                  isChosen={days === preset}
                  onClick={() => setDays(preset)}
                >{`${preset} ${t('settings.daysUnit')}`}</ToggleChip>
              ))}
              <NumberField
                ariaLabel={t('settings.customDaysAria')}
                min={1}
                max={MAX_DAYS}
                value={days}
                resolve={resolveKanbanDoneHideDays}
                onChange={setDays}
                className={cn('ml-1 w-16', !PRESETS.includes(days) && 'border-accent')}
              />
              <span className="text-chrome-xs text-subtle">{t('settings.daysUnit')}</span>
            </div>
          </Field>
        </div>
      )}
    </SettingsSection>
  )
}
