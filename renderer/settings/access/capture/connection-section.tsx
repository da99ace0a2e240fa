/*
 * Lets the user set the port and issue, replace or revoke the token, and shows an example request.
 * The requests go through the channel object; kept here are just the open question and the port
 * being typed. A first token is issued at once, while replacing or revoking one asks first,
 * because programs that use the old token lose access. The port field sends its value when it is
 * left or removed, not at each key.
 */
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { Input, translateCached, useT, useToastStore } from '../../../ui'
import { Field, Hint } from '../../widgets'
import { Action, ChannelSection } from '../channel-card'
import type { CaptureChannel } from './use-capture-channel'

/**
 * TCP ports end at 65535, and those below 1024 are kept for system services.
 */
const PORT_MIN = 1024
const PORT_MAX = 65_535

export function ConnectionSection({
  channel,
  isLive,
}: {
  channel: CaptureChannel
  isLive: boolean
}) {
  const t = useT()
  const { configure, hideToken, isBusy, issueToken, revokeToken, status, token } = channel
  // Which confirmation is open. It takes the place of the buttons, so the two questions can't be
  // open together.
  const [question, setQuestion] = useState<'reissue' | 'revoke' | null>(null)
  const hasToken = status?.hasToken ?? false

  async function confirm() {
    // Both calls resolve to false on failure instead of throwing. The question then stays open for
    // another try, while the card shows the error.
    const isDone = await (question === 'reissue' ? issueToken() : revokeToken())
    if (isDone) setQuestion(null)
  }

  return (
    <ChannelSection title={t('captureChannel.connection')}>
      {isLive && status && (
        <PortField port={status.port} onChange={port => void configure({ port })} />
      )}
      {token && <TokenBox token={token} onHide={hideToken} />}
      {question ? (
        <div className="flex flex-col gap-2">
          <p className="text-pretty text-chrome-sm">{t('captureChannel.revokeWarning')}</p>
          <div className="flex gap-2">
            <Action
              label={t(
                question === 'reissue'
                  ? 'captureChannel.reissueConfirm'
                  : 'captureChannel.revokeConfirm',
              )}
              variant="destructive"
              // A second press would make a second token, and the first one void.
              disabled={isBusy}
              onClick={() => void confirm()}
            />
            <Action label={t('captureChannel.cancel')} onClick={() => setQuestion(null)} />
          </div>
        </div>
      ) : (
        <div className="flex flex-wrap gap-2">
          <Action
            label={t(hasToken ? 'captureChannel.reissueToken' : 'captureChannel.issueToken')}
            disabled={isBusy}
            onClick={() => (hasToken ? setQuestion('reissue') : void issueToken())}
          />
          {hasToken && (
            <Action
              label={t('captureChannel.revokeToken')}
              disabled={isBusy}
              onClick={() => setQuestion('revoke')}
            />
          )}
        </div>
      )}
      {isLive && status && <RequestExample port={status.port} />}
    </ChannelSection>
  )
}

function RequestExample({ port }: { port: number }) {
  const t = useT()
  // $TOKEN stays as it is, for the reader's shell to fill in, so the real token isn't part of the
  // example. The lines are joined with a backslash and a line break, which makes them one command
  // when pasted.
  const lines = [
    `curl http://127.0.0.1:${port}/capture`,
    '-H "Authorization: Bearer $TOKEN"',
    `-d '{"title": "Hello", "body": "<p>World</p>"}'`,
  ]
  return (
    <>
      <Hint>{t('captureChannel.requestHint')}</Hint>
      <pre className="select-text overflow-auto rounded-md bg-sunken px-2.5 py-1.5 font-mono text-chrome-xs">
        {lines.join(' \\\n  ')}
      </pre>
    </>
  )
}

// Changing it restarts the channel, so it counts when the field is left, also by closing the dialog.
function PortField({ port, onChange }: { port: number; onChange(port: number): void }) {
  const t = useT()
  const [typed, setTyped] = useState(String(port))
  const [known, setKnown] = useState(port)
  // Follows a port that changed from outside, unless the user has typed something else. When 4000
  // becomes 4100, an untouched "4000" becomes "4100", but "4200" stays. It also undoes a refused
  // change: the port goes back from 4100 to 4000, and the typed "4100", equal to the known port,
  // goes back with it. Setting known at once ends the repeated render.
  if (port !== known) {
    setKnown(port)
    if (typed === String(known)) setTyped(String(port))
  }

  function leave() {
    const number = Number(typed)
    // An emptied field counts as 0 and is dropped like 80 or 5000.5: nothing is sent and the text
    // stays. A port equal to the current one isn't sent either, so Enter followed by a blur
    // doesn't restart the channel twice.
    const isPort = Number.isInteger(number) && number >= PORT_MIN && number <= PORT_MAX
    if (isPort && number !== port) onChange(number)
  }
  // The cleanup below is made once, at mounting. Through the effect event it still sees the text
  // and port of the last render; a plain call to leave would see those of the first.
  const leaveOnRemoval = useEffectEvent(leave)
  useLayoutEffect(() => () => leaveOnRemoval(), [])

  return (
    <Field label={t('captureChannel.port')}>
      <Input
        type="number"
        variant="subtle"
        inputSize="xs"
        aria-label={t('captureChannel.port')}
        min={PORT_MIN}
        max={PORT_MAX}
        className="w-24 tabular-nums"
        value={typed}
        onChange={event => setTyped(event.target.value)}
        onBlur={leave}
        onKeyDown={event => event.key === 'Enter' && leave()}
      />
    </Field>
  )
}

function TokenBox({ token, onHide }: { token: string; onHide(): void }) {
  const t = useT()

  async function copy() {
    // The toast waits for the clipboard. If writing fails, the caller drops the error and no
    // success is announced.
    await navigator.clipboard.writeText(token)
    useToastStore.getState().push(translateCached('captureChannel.copiedToast'))
  }

  return (
    <div className="mb-2 flex flex-col gap-2">
      <Hint>{t('captureChannel.tokenOnce')}</Hint>
      <code className="select-text wrap-anywhere rounded-md bg-sunken px-2.5 py-1.5 font-mono text-chrome-xs">
        {token}
      </code>
      <div className="flex gap-2">
        <Action
          label={t('captureChannel.copyToken')}
          variant="primary"
          onClick={() => void copy().catch(() => {})}
        />
        <Action label={t('captureChannel.hideToken')} onClick={onHide} />
      </div>
    </div>
  )
}
