/*
 * Draws the appearance tab: theme, language, navigation buttons, zoom, and what the sidebar shows.
 * Values come in through settings and go out through change, which takes either a patch or a
 * function that builds one from the current settings. Theme and language are the exception, as
 * their current choice is read from the hooks that apply them. The zoom row gets the stored factor
 * but no change callback, as it saves by itself.
 */
import { Monitor, Moon, Sun } from 'lucide-react'
import type { ThemeId } from '../../../shared/settings/record'
import { cn, LOCALE_OPTIONS, THEME_OPTIONS, useLocale, useT, useTheme } from '../../ui'
import { ChoiceButton } from '../choices'
import type { TabProps } from '../tabs'
import { ANCHOR_ATTR, Hint, SettingsSection, SettingsSwitchRow, TabHeader } from '../widgets'
import { RecentSettingsRow } from './recent-settings-row'
import { UiZoomRow } from './ui-zoom-row'

// Three in a row, fewer where a word would be cut.
const CHOICES_CLASS =
  'grid grid-cols-[repeat(auto-fill,minmax(min(100%,max(10rem,30%)),1fr))] gap-2'

/**
 * The Record type makes the compiler ask for an icon as soon as a theme id is added.
 */
const THEME_ICONS: Record<ThemeId, typeof Monitor> = { system: Monitor, dark: Moon, light: Sun }

// Theme and language are stored by those who apply them, too: they say nothing when that fails,
// the dialog does.
export function AppearanceTab({ settings, change }: TabProps) {
  const t = useT()
  // The marked choice follows what is applied now, not the settings record, so it can't differ
  // from what the user sees.
  const { themeId, setThemeId } = useTheme()
  const { locale, setLocale } = useLocale()

  // In the grid of choices a column is at least 30% of the width but not below 10rem. With a 16px
  // root, a width of 600px gives columns of at least 180px, so three fit and four don't. At 400px
  // the minimum is 160px and two fit. The outer min with 100% keeps a column from overflowing a
  // very narrow dialog.
  return (
    <>
      <TabHeader title={t('settings.appearanceTitle')} hint={t('settings.appearanceHint')} />
      <div className={CHOICES_CLASS}>
        {THEME_OPTIONS.map(({ id, labelKey }) => (
          <ChoiceButton
            key={id}
            icon={THEME_ICONS[id]}
            isChosen={id === themeId}
            onClick={() => {
              // Applied first and then stored, so the look doesn't wait for the settings to be
              // written.
              setThemeId(id)
              change({ theme: id })
            }}
          >
            {t(labelKey)}
          </ChoiceButton>
        ))}
      </div>

      <SettingsSection title={t('settings.appearanceInterface')}>
        <div {...{ [ANCHOR_ATTR]: 'appearance.language' }} className="mb-3.5 rounded-md">
          <Hint>{t('settings.appearanceLanguage')}</Hint>
          <div className={cn('my-1.5', CHOICES_CLASS)}>
            {LOCALE_OPTIONS.map(({ id, label }) => (
              <ChoiceButton
                key={id}
                isChosen={id === locale}
                onClick={() => {
                  setLocale(id)
                  change({ uiLocale: id })
                }}
              >
                <span lang={id}>{label}</span>
              </ChoiceButton>
            ))}
          </div>
        </div>
        <SettingsSwitchRow
          anchorId="appearance.navButtons"
          label={t('settings.appearanceNavButtons')}
          hint={t('settings.appearanceNavButtonsHint')}
          checked={settings.navControlsVisible}
          onCheckedChange={navControlsVisible => change({ navControlsVisible })}
        />
        <UiZoomRow storedFactor={settings.uiZoom} />
      </SettingsSection>

      <SettingsSection title={t('settings.sidebarTitle')}>
        <SettingsSwitchRow
          anchorId="appearance.showArchive"
          label={t('settings.sidebarShowArchive')}
          hint={t('settings.sidebarShowArchiveHint')}
          checked={settings.sidebar.showArchivedProjects}
          onCheckedChange={showArchivedProjects => change({ sidebar: { showArchivedProjects } })}
        />
        <SettingsSwitchRow
          anchorId="appearance.showRecent"
          label={t('settings.sidebarShowRecent')}
          hint={t('settings.sidebarShowRecentHint')}
          checked={settings.recent.visible}
          onCheckedChange={visible => change(({ recent }) => ({ recent: { ...recent, visible } }))}
        />
        {settings.recent.visible && (
          <RecentSettingsRow
            value={settings.recent}
            onChange={patch => change(({ recent }) => ({ recent: { ...recent, ...patch } }))}
          />
        )}
      </SettingsSection>
    </>
  )
}
