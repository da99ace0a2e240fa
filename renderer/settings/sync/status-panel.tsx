/*
 * Draws the card that tells how the exchange is doing: a button to run it now, its health, the
 * times of the last passes and the lines about what is wrong. The status comes from the parent and
 * goes down unchanged; the one piece of state kept here is a counter that makes the times redraw.
 * syncHealth turns the status into a key, HEALTH turns that into a label and a tone, and ENV_TONE
 * turns the tone into classes.
 */
import { RefreshCw } from 'lucide-react'
import { type ReactNode, useEffect, useReducer } from 'react'
import type { SyncStatus } from '../../../shared/channels/sync'
import type { MessageKey } from '../../../shared/messages'
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { type SyncHealth, syncHealth } from '../../sync'
import { Button, cn, ICON_SM, useLocaleTag, useT } from '../../ui'
import { ENV_TONE, EnvStatusLine, type EnvTone, Hint } from '../widgets'

/**
 * The Record type makes the compiler ask for a row here when SyncHealth gains a member.
 */
const HEALTH: Record<SyncHealth, { label: MessageKey; tone: EnvTone }> = {
  ok: { label: 'syncSettings.healthOk', tone: 'ok' },
  pending: { label: 'syncSettings.healthPending', tone: 'warn' },
  error: { label: 'syncSettings.healthError', tone: 'error' },
  idle: { label: 'syncSettings.healthIdle', tone: 'neutral' },
}

interface StatusPanelProps {
  status: SyncStatus
  isSoloRisk: boolean
  isBusy: boolean
  // What ends the present trouble.
  remedy: ReactNode
  onRun(): void
}

// What the exchange has done last, and what stands in its way.
export function StatusPanel({ status, isSoloRisk, isBusy, remedy, onRun }: StatusPanelProps) {
  const t = useT()
  const { label, tone } = HEALTH[syncHealth(status)]
  return (
    <section className="setting-card flex flex-col gap-3 p-3">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Button
          variant="outline"
          size="sm"
          className="px-3 text-chrome-sm"
          disabled={isBusy}
          onClick={onRun}
        >
          <RefreshCw aria-hidden size={ICON_SM} className={cn(isBusy && 'animate-spin')} />
          {t('syncSettings.runNowBtn')}
        </Button>
        <span className={cn('flex items-center gap-2 text-chrome-sm', ENV_TONE[tone].text)}>
          <span aria-hidden className={cn('size-2 rounded-full', ENV_TONE[tone].dot)} />
          {t(label)}
        </span>
      </div>
      <Times status={status} />
      <Troubles status={status} isSoloRisk={isSoloRisk} remedy={remedy} />
    </section>
  )
}

/**
 * Relative times are worked out while rendering, so a label can lag behind the clock by about this
 * long.
 */
const REDRAW_MS = 30_000

function Times({ status }: { status: SyncStatus }) {
  const t = useT()
  // "A minute ago" goes on when nothing more is heard of the exchange.
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    // The dispatch function of a reducer stays the same between renders, so the empty dependency
    // list is enough; without the cleanup the timer would outlive the component.
    const timer = setInterval(redraw, REDRAW_MS)
    return () => clearInterval(timer)
  }, [])
  const locale = useLocaleTag()
  const { lastCycleAt, lastPullAt, lastPushAt, outboxCount } = status
  // The rows below fall back with ||, so an empty result counts as "no time yet".
  const since = (time: string | null) => formatRelativeToNow(time, locale)
  // Waiting changes take the place of the last upload time: with outboxCount 3 the first row tells
  // of 3 waiting, and with 0 it shows lastPushAt or its fallback.
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 text-chrome-sm">
      <Time label="syncSettings.sent">
        {outboxCount > 0 ? (
          <span className="text-warning">
            {t('syncSettings.awaitingUpload', { count: outboxCount })}
          </span>
        ) : (
          since(lastPushAt) || t('syncSettings.nothingToSend')
        )}
      </Time>
      <Time label="syncSettings.received">{since(lastPullAt) || '—'}</Time>
      <Time label="syncSettings.cyclePass">
        {since(lastCycleAt) || t('syncSettings.cycleNever')}
      </Time>
    </dl>
  )
}

function Time({ label, children }: { label: MessageKey; children: ReactNode }) {
  const t = useT()
  // A fragment keeps dt and dd direct children of the grid, which puts them in its two columns.
  return (
    <>
      <dt className="text-subtle">{t(label)}</dt>
      <dd>{children}</dd>
    </>
  )
}

type TroublesProps = Pick<StatusPanelProps, 'status' | 'isSoloRisk' | 'remedy'>

function Troubles({ status, isSoloRisk, remedy }: TroublesProps) {
  const t = useT()
  const { lastError, node, silentPeers, watchDegraded } = status
  // The remedy is rendered whether or not there is an error, and keeps its place among the
  // children. A form inside it therefore stays mounted, with what was typed, when lastError comes
  // or goes.
  return (
    <div className="flex flex-col gap-2">
      {lastError && (
        <EnvStatusLine tone="error">
          <span className="select-text wrap-anywhere">{lastError}</span>
        </EnvStatusLine>
      )}
      {remedy}
      {lastError && <Hint>{t('syncSettings.troubleSafe')}</Hint>}
      {watchDegraded && (
        <EnvStatusLine tone="warn">{t('syncSettings.watchDegraded')}</EnvStatusLine>
      )}
      {silentPeers.length > 0 && (
        <EnvStatusLine tone="warn">
          {t(
            silentPeers.length === 1
              ? 'syncSettings.silentPeersOne'
              : 'syncSettings.silentPeersMany',
          )}{' '}
          <span className="font-code wrap-anywhere">{silentPeers.join(', ')}</span>
          {t('syncSettings.silentPeersHint')}
        </EnvStatusLine>
      )}
      {isSoloRisk && <EnvStatusLine tone="warn">{t('syncSettings.soloRisk')}</EnvStatusLine>}
      {node && (
        <Hint className="select-text wrap-anywhere">{t('syncSettings.thisDevice', { node })}</Hint>
      )}
    </div>
  )
}
