/*
 * Shows one proposed change with a button to apply it and one to cancel it. Either click moves the
 * card's own state from idle to busy, which disables both buttons while the caller's promise runs.
 * A rejection brings the card back to idle. After success it stays busy until the caller takes it
 * away.
 */
import { Check, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { Button, ICON_SM, onSingleClick, useT } from '../../ui'
import { cardSubtitle, cardTitle } from './action-texts'
import { ActionTitle, type Proposal } from './action-title'
import { messageOf } from './apply'
import { LabelsLine } from './labels-line'

export interface ActionCardProps {
  chatKey: string
  proposal: Proposal
  // Both promises reject when the action failed. Otherwise the card goes.
  onApply(): Promise<void>
  onCancel(): Promise<void>
}

/**
 * Only the idle state can hold an error, so the next click on either button also clears the
 * message of the last failure.
 */
type CardState = { kind: 'idle'; error?: string } | { kind: 'applying' } | { kind: 'cancelling' }

export function ActionCard({ chatKey, proposal, onApply, onCancel }: ActionCardProps) {
  const { action } = proposal
  const t = useT()
  const [state, setState] = useState<CardState>({ kind: 'idle' })
  const isBusy = state.kind !== 'idle'
  const isUpdate = action.action === 'update_item'
  // Undefined when the update leaves the body alone and null when it empties it. Only a string is
  // drawn as the new body below.
  const body = isUpdate ? action.fields.body : null
  const subtitle = cardSubtitle(action, t)

  // Nothing is set after success: going back to idle would enable the buttons again for as long as
  // the card is still mounted.
  async function apply() {
    setState({ kind: 'applying' })
    try {
      await onApply()
    } catch (error) {
      setState({ kind: 'idle', error: messageOf(error, t('calendar.actionFailed')) })
    }
  }
  async function cancel() {
    setState({ kind: 'cancelling' })
    // The rejection ends here and both buttons work again. No error is set, so the card shows no
    // message for it.
    await onCancel().catch(() => setState({ kind: 'idle' }))
  }

  return (
    <section className="chat-card">
      <div className="chat-change">
        <Check aria-hidden size={ICON_SM} />
        <ActionTitle {...{ chatKey, proposal }} text={cardTitle} />
        {subtitle && <small className="text-chrome-xs text-subtle">{subtitle}</small>}
        <LabelsLine action={action} />
      </div>
      {typeof body === 'string' && <pre className="chat-new-body">{body}</pre>}
      {state.kind === 'idle' && state.error && <CardError text={state.error} />}
      {/* The next card takes the place of one that goes: a second click would be its own. */}
      <div className="mt-3 flex gap-2">
        <Button
          variant="primary"
          size="sm"
          className="px-2.5"
          disabled={isBusy}
          onClick={onSingleClick(apply)}
        >
          {state.kind === 'applying' && <Busy />}
          {state.kind === 'applying'
            ? t(isUpdate ? 'action.saving' : 'action.creating')
            : t(isUpdate ? 'action.edit' : 'action.create')}
        </Button>
        <Button size="sm" className="px-2.5" disabled={isBusy} onClick={onSingleClick(cancel)}>
          {state.kind === 'cancelling' && <Busy />}
          {t(state.kind === 'cancelling' ? 'action.cancelling' : 'action.cancel')}
        </Button>
      </div>
    </section>
  )
}

/**
 * Hidden from screen readers, since the button's label changes along with it and tells the same.
 */
export function Busy() {
  return <LoaderCircle aria-hidden size={ICON_SM} className="animate-spin" />
}

/**
 * The alert role makes screen readers announce the text when it appears, without moving the focus.
 */
export function CardError({ text }: { text: string }) {
  return (
    <p role="alert" className="mt-2 text-chrome-xs text-danger">
      {text}
    </p>
  )
}
