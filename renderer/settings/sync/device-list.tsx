/*
 * Lists the fleet's devices and lets the user revoke them or bring them back, each with a second
 * press to confirm. The list remembers the one device that is being asked about, and the rows only
 * draw and report. The first press swaps a row's button for confirm and cancel; confirming clears
 * the question and calls the fleet's action. The device's own row never gets these buttons.
 */
import { useRef, useState } from 'react'
import type { SyncRosterDevice } from '../../../shared/channels/sync'
import { countNoun } from '../../../shared/translate'
import { Disclosure } from '../../item-panel'
import { Button, useLocaleTag, useT } from '../../ui'
import { useCatchFocus } from '../catch-focus'
import { Hint } from '../widgets'
import type { FleetActions } from './use-fleet'

interface DeviceListProps {
  fleet: FleetActions
  ownNode: string
  // Revoke others, and bring them back.
  mayChange: boolean
}

/**
 * At most one row asks at a time, as asking in another replaces the first. The question holds only
 * while the device's revoked flag is what it was: if it was asked about while active and turns up
 * revoked after a refresh, the row falls back to its single button, and the second press can't
 * become a return.
 */
export function DeviceList({ fleet, ownNode, mayChange }: DeviceListProps) {
  const t = useT()
  const locale = useLocaleTag()
  // The two actions are called below without their object, so they must not rely on "this".
  const { bringBack, devices, isBusy, revoke } = fleet
  // The device whose change waits for a second press.
  const [asked, setAsked] = useState<SyncRosterDevice | null>(null)
  return (
    <Disclosure
      label={t('syncSettings.devicesLabel')}
      summary={countNoun(locale, devices.length, t('syncSettings.deviceForms'))}
    >
      <div className="pt-1 pb-3">
        <Hint className="mb-2">
          {t('syncSettings.revokeExplainA')}{' '}
          <strong className="font-strong">{t('syncSettings.revokeExplainNew')}</strong>
          {t('syncSettings.revokeExplainB')}
        </Hint>
        <ul>
          {devices.map(device => (
            <DeviceRow
              key={device.node}
              device={device}
              isSelf={device.node === ownNode}
              mayChange={mayChange && device.node !== ownNode}
              // Another device may have revoked it meanwhile.
              isAsked={device.node === asked?.node && device.revoked === asked.revoked}
              isBusy={isBusy}
              onAsk={isAsked => setAsked(isAsked ? device : null)}
              onChange={() => {
                // Cleared first, so the row leaves the question without waiting for the action.
                setAsked(null)
                void (device.revoked ? bringBack : revoke)(device.node)
              }}
            />
          ))}
        </ul>
      </div>
    </Disclosure>
  )
}

interface DeviceRowProps {
  device: SyncRosterDevice
  isSelf: boolean
  /**
   * Already false for the own device, whatever the list allows.
   */
  mayChange: boolean
  isAsked: boolean
  isBusy: boolean
  /**
   * True opens the question, false withdraws it.
   */
  onAsk(isAsked: boolean): void
  onChange(): void
}

function DeviceRow(props: DeviceRowProps) {
  const { device, isSelf, mayChange, isAsked, isBusy, onAsk, onChange } = props
  const { node, revoked } = device
  const t = useT()
  const row = useRef<HTMLLIElement>(null)
  const catchFocus = useCatchFocus()
  // Swaps the row's buttons without losing the keyboard focus. The pressed button vanishes with
  // the swap, so its successor is looked up by a function, which can run after the new ones are
  // drawn. The last button is cancel while asking, and the only one otherwise.
  function ask(isNowAsked: boolean) {
    // Never the button that confirms: Enter may still be down.
    catchFocus(() => row.current?.querySelector<HTMLElement>('button:last-of-type'))
    onAsk(isNowAsked)
  }
  return (
    <li ref={row} className="setting-row">
      <span className="min-w-0 flex-1 text-chrome-sm wrap-anywhere">
        <span className="select-text font-code">{node}</span>
        {isSelf && <span className="text-subtle">{t('syncSettings.deviceSelf')}</span>}
        {revoked && <span className="text-danger">{t('syncSettings.deviceRevoked')}</span>}
      </span>
      {mayChange && isAsked && (
        <span className="flex shrink-0 gap-1">
          <Button
            key="confirm"
            variant={revoked ? 'outline' : 'destructive'}
            size="sm"
            className="px-3 text-chrome-sm"
            disabled={isBusy}
            onClick={onChange}
          >
            {t(revoked ? 'syncSettings.returnConfirm' : 'syncSettings.revokeConfirm')}
          </Button>
          <Button
            key="cancel"
            variant="text"
            size="sm"
            className="px-2 text-chrome-sm"
            onClick={() => ask(false)}
          >
            {t('confirm.cancel')}
          </Button>
        </span>
      )}
      {mayChange && !isAsked && (
        <Button
          variant="outline"
          size="sm"
          className="shrink-0 px-3 text-chrome-sm"
          onClick={() => ask(true)}
        >
          {t(revoked ? 'syncSettings.returnBtn' : 'syncSettings.revokeBtn')}
        </Button>
      )}
    </li>
  )
}
