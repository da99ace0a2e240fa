/*
 * Lays out the settings of the board from top to bottom: spaces, the done column, the switch for
 * completed checklist items, then priorities and labels in disclosures. It keeps no state of its
 * own. `settings` and `change` go on to the parts that edit settings, and `leave` goes to the
 * spaces overview alone.
 */
import { Disclosure } from '../../item-panel'
import { useT } from '../../ui'
import type { TabProps } from '../tabs'
import { Hint, SettingsSwitchRow, TabHeader } from '../widgets'
import { DoneColumnSettings } from './done-column-settings'
import { PriorityEditor } from './priority-editor'
import { ProjectLabels } from './project-labels'
import { SpacesOverview } from './spaces-overview'

/**
 * `change` takes a patch: the checklist switch passes just its own field, so a new setting here
 * needs no knowledge of the others.
 */
export function KanbanTab({ settings, change, leave }: TabProps) {
  const t = useT()
  return (
    <>
      <TabHeader title={t('settings.kanbanTitle')} hint={t('settings.kanbanHint')} />
      <Hint>{t('settings.kanbanSpaceHint')}</Hint>
      <SpacesOverview leave={leave} />
      <DoneColumnSettings settings={settings} change={change} />
      <div className="mt-3">
        <SettingsSwitchRow
          label={t('settings.hideDoneChecklist')}
          hint={t('settings.hideDoneChecklistHint')}
          checked={settings.kanbanHideCompletedChecklist}
          onCheckedChange={kanbanHideCompletedChecklist => change({ kanbanHideCompletedChecklist })}
        />
      </div>
      <div className="mt-5 flex flex-col gap-1">
        <Disclosure label={t('settings.priorities')} summary={t('settings.prioritiesSummary')}>
          <Hint className="mb-2">{t('settings.prioritiesHint')}</Hint>
          <PriorityEditor settings={settings} change={change} />
        </Disclosure>
        <Disclosure label={t('settings.labels')} summary={t('settings.labelsSummary')}>
          <Hint className="mb-2">{t('settings.labelsHint')}</Hint>
          <ProjectLabels />
        </Disclosure>
      </div>
    </>
  )
}
