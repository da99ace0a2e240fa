/*
 * Shows the proposals of one message either as separate cards or as one batch card with a single
 * pair of buttons. The batch is taken when there are several actions and their kinds can go
 * together. Both ways hand the work to the functions of `apply`, with the chat key and the
 * message's timestamp as the place that an application belongs to. The batch card holds its own
 * busy flag and error, while separate cards get callbacks for one proposal each.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { Button, ICON_SM, onSingleClick, useT } from '../../ui'
import { ActionCard, Busy, CardError } from './action-card'
import { batchSupported, batchTitle, cardSubtitle } from './action-texts'
import { ActionTitle, type Proposal } from './action-title'
import { applyBatch, applyOne, cancelOne } from './apply'
import { LabelsLine } from './labels-line'

interface ProposalsProps {
  chatKey: string
  // Of the message that they belong to.
  timestamp: string
  actions: readonly Proposal[]
}

// The changes that an answer proposes: together where they can be undone together.
export function Proposals(props: ProposalsProps) {
  const { actions, chatKey, timestamp } = props
  // One proposal gets a plain card even if its kind could be batched. A batch that shrinks to one,
  // because others were cancelled, turns into that card too.
  if (actions.length > 1 && batchSupported(actions.map(each => each.action))) {
    return <Batch {...props} />
  }
  return actions.map(proposal => (
    <ActionCard
      key={proposal.actionId}
      {...{ chatKey, proposal }}
      onApply={() => applyOne({ projectKey: chatKey, messageTimestamp: timestamp }, proposal)}
      onCancel={() => cancelOne(chatKey, proposal.actionId)}
    />
  ))
}

function Batch({ actions, chatKey, timestamp }: ProposalsProps) {
  const t = useT()
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const count = actions.length

  async function applyAll() {
    setIsBusy(true)
    // The result is the error text or null, so a later success also clears what an earlier try had
    // shown.
    setError(await applyBatch({ projectKey: chatKey, messageTimestamp: timestamp }, actions))
    setIsBusy(false)
  }
  // One after the other. What can't be cancelled stays, with all behind it.
  async function cancelAll() {
    setIsBusy(true)
    try {
      // The loop keeps the array of the render that was clicked, so proposals that leave the props
      // meanwhile shift nothing.
      for (const { actionId } of actions) await cancelOne(chatKey, actionId)
    } catch {
      // The cards that are left say so.
    }
    setIsBusy(false)
  }

  return (
    <section className="chat-card">
      <h3 className="font-strong">{t('action.batchTitle', { count })}</h3>
      <ul>
        {actions.map(proposal => (
          <li key={proposal.actionId} className="chat-change">
            <Check aria-hidden size={ICON_SM} />
            <ActionTitle {...{ chatKey, proposal }} text={batchTitle} />
            {proposal.action.action === 'update_item' && (
              <small className="text-chrome-xs text-subtle">
                {cardSubtitle(proposal.action, t)}
              </small>
            )}
            <LabelsLine action={proposal.action} />
          </li>
        ))}
      </ul>
      {error && <CardError text={error} />}
      <div className="mt-3 flex gap-2">
        <Button
          variant="primary"
          size="sm"
          className="px-2.5"
          disabled={isBusy}
          onClick={onSingleClick(applyAll)}
        >
          {isBusy && <Busy />}
          {t('action.applyAll', { count })}
        </Button>
        <Button size="sm" className="px-2.5" disabled={isBusy} onClick={onSingleClick(cancelAll)}>
          {t('action.cancelAll')}
        </Button>
      </div>
    </section>
  )
}
