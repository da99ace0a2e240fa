/*
 * Shows which build is running, with its component versions, its way of updating and its
 * changelog. Until the build data is there, a loading hint stands in its place and the changelog
 * is left out, since that needs the version.
 */
import { Fragment } from 'react'
import { componentsOf, formatBuildDiagnostics, platformOf } from '../../../shared/app/build-info'
import type { AppAbout } from '../../../shared/channels/app'
import { useT } from '../../ui'
import { Hint, SettingsSection } from '../widgets'
import { ChangelogSection } from './changelog-section'
import { CopyButton } from './copy-button'
import { UpdateCheck } from './update-check'

export function AboutView({ about }: { about: AppAbout | null }) {
  const t = useT()
  return (
    <>
      <SettingsSection title={t('help.aboutTitle')}>
        {about ? <Build about={about} /> : <Hint>{t('help.loadingInfo')}</Hint>}
      </SettingsSection>
      {about && <ChangelogSection appVersion={about.appVersion} />}
    </>
  )
}

/**
 * Being packaged is checked before update support, so UpdateCheck is mounted only for a packaged
 * build that supports updates. The other two cases get a hint each. The copied text is formatted
 * from the same data as the rows.
 */
function Build({ about }: { about: AppAbout }) {
  const t = useT()
  // The names serve as React keys below, so the platform's label must differ from the component
  // names.
  const rows = [...componentsOf(about), { name: t('help.platform'), version: platformOf(about) }]
  return (
    <div className="flex flex-col items-start gap-2.5">
      <p>
        Zelkora <span className="font-code">{about.appVersion}</span>
        {!about.packaged && <span className="text-muted"> · dev</span>}
      </p>
      <dl className="grid select-text grid-cols-[auto_1fr] gap-x-4 gap-y-0.5 font-code text-chrome-xs">
        {rows.map(({ name, version }) => (
          <Fragment key={name}>
            <dt className="text-subtle">{name}</dt>
            <dd className="wrap-anywhere">{version}</dd>
          </Fragment>
        ))}
      </dl>
      {!about.packaged ? (
        <Hint>{t('help.autoUpdateDev')}</Hint>
      ) : about.autoUpdateSupported ? (
        <UpdateCheck />
      ) : (
        <Hint>{t('help.autoUpdateManualBuild')}</Hint>
      )}
      <CopyButton text={formatBuildDiagnostics(about)} label="help.copyBuild" />
    </div>
  )
}
