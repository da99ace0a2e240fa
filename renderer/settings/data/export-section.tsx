import { useEffect, useState } from 'react'
import { Button, invoke, useT } from '../../ui'
import { BUTTON_CLASS } from '../backups/backup-texts'
import { EnvStatusLine, Hint, SettingsSection } from '../widgets'
import { exportAll, useStoreWork } from './store-work'

export function ExportSection() {
  const t = useT()
  const { isExporting, exportedItems } = useStoreWork()
  const isPlainNews = useIsPlainNews()
  return (
    <SettingsSection title={t('settings.exportTitle')}>
      <Button
        variant="outline"
        size="sm"
        className={BUTTON_CLASS}
        disabled={isExporting}
        onClick={() => void exportAll()}
      >
        {t(isExporting ? 'settings.exportAllBusy' : 'settings.exportAll')}
      </Button>
      <div className="mt-1.5 empty:hidden">
        {isExporting && exportedItems !== null && (
          <Hint className="tabular-nums">
            {t('settings.exportProgress', { done: exportedItems })}
          </Hint>
        )}
        {isPlainNews && (
          <EnvStatusLine tone="warn">{t('settings.exportPlaintextWarning')}</EnvStatusLine>
        )}
      </div>
    </SettingsSection>
  )
}

// Who protects the store has to know that an archive isn't protected. In doubt he is told.
function useIsPlainNews(): boolean {
  const [isNews, setNews] = useState(false)
  useEffect(() => {
    let isShown = true
    invoke('storage:status')
      .then(({ protection }) => protection !== 'unprotected')
      .catch(() => true)
      .then(answer => isShown && setNews(answer))
    return () => {
      isShown = false
    }
  }, [])
  return isNews
}
