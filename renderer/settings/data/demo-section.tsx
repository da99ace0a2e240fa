/*
 * Shows one button that adds the demo projects, or removes them when they are there. Adding runs
 * at once, while removing first reads what would go; the answer opens the dialog, and confirming
 * starts the removal. Whether the demo is there comes from the projects store, so the button
 * changes its role when that store does.
 */
import { useState } from 'react'
import type { DemoStats } from '../../../shared/channels/demo'
import type { Translate } from '../../../shared/translate'
import { hasDemoCorpus, useProjectsStore } from '../../projects'
import { Button, ConfirmDialog, useT } from '../../ui'
import { BUTTON_CLASS } from '../backups/backup-texts'
import { Hint, SettingsSection } from '../widgets'
import { addDemo, readDemoStats, removeDemo } from './demo-data'

export function DemoSection() {
  const t = useT()
  const projects = useProjectsStore(state => state.projects)
  const [isBusy, setBusy] = useState(false)
  // Null keeps the dialog closed. readDemoStats also gives null when it fails, so then no question
  // comes up.
  const [stats, setStats] = useState<DemoStats | null>(null)
  const isPresent = hasDemoCorpus(projects.map(({ id }) => id))
  // All that is left of it is the user's own by now.
  if (isPresent && !projects.some(({ origin }) => origin === 'demo')) return null

  // The work has to deal with its own errors, as the functions of demo-data do: a rejection would
  // leave the button disabled.
  async function whileBusy(work: () => Promise<void>) {
    setBusy(true)
    await work()
    setBusy(false)
  }

  return (
    <SettingsSection title={t('settings.demoTitle')}>
      {!isPresent && <Hint className="mb-2">{t('settings.demoAddHint')}</Hint>}
      <Button
        variant="outline"
        size="sm"
        className={BUTTON_CLASS}
        disabled={isBusy}
        onClick={() =>
          void whileBusy(isPresent ? async () => setStats(await readDemoStats()) : addDemo)
        }
      >
        {t(isPresent ? 'settings.demoRemove' : 'settings.demoAdd')}
      </Button>
      <ConfirmDialog
        open={stats !== null}
        title={t('settings.demoRemove')}
        message={stats ? question(t, stats) : ''}
        confirmLabel={t('settings.demoRemove')}
        destructive
        onConfirm={() => {
          setStats(null)
          void whileBusy(removeDemo)
        }}
        onCancel={() => setStats(null)}
      />
    </SettingsSection>
  )
}

/**
 * The second sentence comes only when projects are kept: with A and B kept, it names them as "A,
 * B".
 */
function question(t: Translate, { projects, items, keptProjects }: DemoStats): string {
  const taken = t('settings.demoRemoveConfirm', { projects, items })
  if (keptProjects.length === 0) return taken
  return `${taken} ${t('settings.demoRemoveKept', { names: keptProjects.join(', ') })}`
}
