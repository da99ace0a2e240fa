/*
 * Draws the settings card of the capture channel from one useCaptureChannel object, which is
 * handed down to the sections. The status decides what appears: while it is null or the storage is
 * locked, just the head with its switch and notices; while the channel is off, what is left of its
 * token, grants and extensions; once it is enabled, also the port, the choice of spaces and the
 * log. A press calls one of the channel's methods, and the new status comes back through the next
 * render.
 */
import { Trash2 } from 'lucide-react'
import { Button, ICON_SM, useT } from '../../../ui'
import { EnvStatusPlate, type EnvTone, Hint } from '../../widgets'
import { Alert, ChannelCard, ChannelSection, TextAction } from '../channel-card'
import { LogRows } from '../log-rows'
import { ProjectRows, SpaceChips, useProjectChoice } from '../project-choice'
import {
  type CaptureChannelStatusKind,
  captureChannelHasNowhereToWrite,
  captureChannelStatusKind,
  outcomeText,
  statusText,
  targetName,
} from './channel-texts'
import { ConnectionSection } from './connection-section'
import { type CaptureChannel, useCaptureChannel, useCaptureLog } from './use-capture-channel'

/**
 * Kinds without an entry (locked, disabled, starting) give undefined, which ChannelCard turns into
 * its neutral tone.
 */
const TONES: Partial<Record<CaptureChannelStatusKind, EnvTone>> = {
  port_busy: 'error',
  failed: 'error',
  running: 'ok',
}

// While the channel is off, only what takes access away can be done.
export function CaptureChannelSettings() {
  const t = useT()
  const channel = useCaptureChannel()
  const { configure, error, status } = channel
  const kind = status && captureChannelStatusKind(status)
  // Locked storage hides all sections, whatever else the status says.
  const isOpen = status !== null && !status.storageLocked
  const isLive = isOpen && status.enabled
  // A channel that is off but has a token still shows its connection and its grants. With enabled
  // false and hasToken true, canReduce is true and isLive false, so the port and the log stay
  // away.
  const canReduce = isLive || (isOpen && status.hasToken)
  const hasExtensions = isOpen && status.allowedExtensionIds.length > 0
  // Until a status arrives the card says that it is checking, unless the first reading failed:
  // then the alert below tells it, and the line would contradict it.
  const checking = error === 'captureChannel.errorStatus' ? null : t('captureChannel.stateChecking')
  return (
    <ChannelCard
      title={t('captureChannel.title')}
      hint={t('captureChannel.hint')}
      status={kind ? statusText(kind, status, t) : checking}
      {...(kind && { tone: TONES[kind] })}
      switchLabel={t('captureChannel.enableLabel')}
      switchDisabled={!status}
      enabled={status?.enabled ?? false}
      onEnabledChange={enabled => void configure({ enabled })}
      notices={
        <>
          {status && captureChannelHasNowhereToWrite(status) && (
            <EnvStatusPlate tone="warn">{t('captureChannel.noGrantsWarning')}</EnvStatusPlate>
          )}
          {error && <Alert>{t(error)}</Alert>}
        </>
      }
    >
      {(canReduce || hasExtensions) && (
        <>
          {canReduce && <ConnectionSection channel={channel} isLive={isLive} />}
          {canReduce && <ProjectsSection channel={channel} isLive={isLive} />}
          {hasExtensions && <ExtensionsSection channel={channel} />}
          {isLive && <LogSection channel={channel} />}
        </>
      )}
    </ChannelCard>
  )
}

function ProjectsSection({ channel, isLive }: { channel: CaptureChannel; isLive: boolean }) {
  const t = useT()
  const { projects, setSpaceId, spaceId, spaces, visible } = useProjectChoice()
  const { grantedProjectIds: granted = [], hasToken = false } = channel.status ?? {}
  // While the channel is on, the rows follow the chosen space. While it is off, they are the
  // granted projects of all spaces, so a grant can't hide behind a filter, and a row goes away
  // once its grant is taken back.
  const shown = isLive ? visible : projects.filter(({ id }) => granted.includes(id))
  return (
    <ChannelSection title={t('captureChannel.allowedProjects')}>
      <Hint>{t('captureChannel.noAllProjectsHint')}</Hint>
      {!hasToken && (
        <EnvStatusPlate tone="warn">{t('captureChannel.errorNoCredential')}</EnvStatusPlate>
      )}
      {isLive && (
        <SpaceChips
          allLabel={t('captureChannel.allSpaces')}
          spaces={spaces}
          spaceId={spaceId}
          onChoose={setSpaceId}
        />
      )}
      {shown.length > 0 ? (
        <ProjectRows
          projects={shown}
          granted={granted}
          disabled={channel.isBusy || !hasToken}
          onChange={next => void channel.setGrants(next)}
        />
      ) : (
        <Hint>{t(isLive ? 'captureChannel.noProjects' : 'captureChannel.noGrants')}</Hint>
      )}
    </ChannelSection>
  )
}

function ExtensionsSection({ channel }: { channel: CaptureChannel }) {
  const t = useT()
  // Removing one sends the list without it together with the list it was taken from: for a and b,
  // removing a sends b as allowed, and a and b as began. Such a patch has neither enabled nor
  // port, so configure changes nothing ahead of the answer and the row stays until then.
  const ids = channel.status?.allowedExtensionIds ?? []
  return (
    <ChannelSection title={t('captureChannel.extensions')}>
      <ul>
        {ids.map(id => (
          <li key={id} className="flex items-center justify-between gap-2">
            <code className="min-w-0 truncate font-mono text-chrome-xs">{id}</code>
            <Button
              size="sm"
              aria-label={t('captureChannel.removeExtension')}
              disabled={channel.isBusy}
              onClick={() =>
                void channel.configure({
                  allowedExtensionIds: ids.filter(each => each !== id),
                  beganExtensionIds: [...ids],
                })
              }
            >
              <Trash2 aria-hidden size={ICON_SM} />
            </Button>
          </li>
        ))}
      </ul>
    </ChannelSection>
  )
}

/**
 * Mounted while the channel is on, so switching it off and on again mounts it anew and reads the
 * log afresh.
 */
function LogSection({ channel }: { channel: CaptureChannel }) {
  const t = useT()
  const { projects } = useProjectChoice()
  const { clear, entries, hasFailed } = useCaptureLog(channel)
  // Names are looked up at each render, so a renamed project appears in old rows under its present
  // name.
  const rows = entries.map(entry => ({
    ...entry,
    text: `${outcomeText(entry, t)} · ${targetName(entry, projects, t)}`,
  }))
  // A failed reading keeps the entries of the one before, so the clearing action can stay while
  // the alert takes the place of the rows.
  const isEmpty = rows.length === 0
  return (
    <ChannelSection
      title={t('captureChannel.log')}
      action={
        !isEmpty && <TextAction label={t('captureChannel.clearLog')} onClick={() => void clear()} />
      }
    >
      <Hint>{t('captureChannel.logHint')}</Hint>
      {hasFailed && <Alert>{t('captureChannel.errorAuditList')}</Alert>}
      {!hasFailed && isEmpty && <Hint>{t('captureChannel.logEmpty')}</Hint>}
      {!hasFailed && !isEmpty && <LogRows rows={rows} />}
    </ChannelSection>
  )
}
