/*
 * Offers to export the store as a whole or as a site and shows how it goes. The work runs in
 * store-work, so the buttons, the progress and the warnings are read from its store and survive a
 * change of tab. A running export disables both buttons. Whether to warn of the plain archive is
 * asked from the backend on mounting.
 */
import { useEffect, useState } from 'react'
import { commandOf } from '../../shell'
import { Button, invoke, useT } from '../../ui'
import { BUTTON_CLASS } from '../backups/backup-texts'
import { EnvStatusLine, Hint, SettingsSection } from '../widgets'
import { exportAll, exportSite, useStoreWork } from './store-work'

const SHOWN_WARNINGS = 8

export function ExportSection() {
  const t = useT()
  const { exporting, exportedItems, siteWarnings } = useStoreWork()
  const isPlainNews = useIsPlainNews()
  // Where the shell has no such command, the site button is left out.
  const writeSite = commandOf('exportSite')
  // Can be negative: 3 warnings give -5 and no extra line, while 11 give 3 and the line that
  // counts them.
  const hidden = siteWarnings.length - SHOWN_WARNINGS
  return (
    <SettingsSection title={t('settings.exportTitle')}>
      <div className="flex flex-wrap gap-2">
        <Button
          variant="outline"
          size="sm"
          className={BUTTON_CLASS}
          disabled={exporting !== null}
          onClick={() => void exportAll()}
        >
          {t(exporting === 'all' ? 'settings.exportAllBusy' : 'settings.exportAll')}
        </Button>
        {writeSite && (
          <Button
            variant="outline"
            size="sm"
            className={BUTTON_CLASS}
            disabled={exporting !== null}
            onClick={() => void exportSite(writeSite)}
          >
            {t(exporting === 'site' ? 'settings.exportSiteBusy' : 'settings.exportSite')}
          </Button>
        )}
      </div>
      <div className="mt-1.5 empty:hidden">
        {exporting && exportedItems !== null && (
          <Hint className="tabular-nums">
            {t('settings.exportProgress', { done: exportedItems })}
          </Hint>
        )}
        {isPlainNews && (
          <EnvStatusLine tone="warn">{t('settings.exportPlaintextWarning')}</EnvStatusLine>
        )}
        {siteWarnings.length > 0 && (
          <ul className="list-disc pl-4 text-chrome-xs text-warning">
            {siteWarnings.slice(0, SHOWN_WARNINGS).map(warning => (
              <li key={warning}>{warning}</li>
            ))}
            {hidden > 0 && <li>{t('settings.exportSiteMoreWarnings', { count: hidden })}</li>}
          </ul>
        )}
      </div>
    </SettingsSection>
  )
}

// Who protects the store has to know that an archive isn't protected. In doubt he is told.
function useIsPlainNews(): boolean {
  const [isNews, setNews] = useState(false)
  useEffect(() => {
    // Turned off by the cleanup, so an answer that comes after unmounting sets no state.
    let isShown = true
    // The catch stands before the last step, so the true of a failed request still reaches setNews
    // and the warning is shown.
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
