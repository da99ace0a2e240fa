import { useLayoutEffect, useRef, useState } from 'react'
import type { FeedbackSendResult } from '../../../../shared/channels/feedback'
import { invoke } from '../../../ui'
import { cancelShot, useShotDraft } from './shot-draft'

export type SendFailure = Extract<FeedbackSendResult, { ok: false }>['kind']

// What was done with a report. The user's next change in the form ends it.
type Done = 'sent' | 'sent-before-changes' | 'copied-without-shot'

export type Sending = ReturnType<typeof useSending>

// Sends the report as it stands. What was written or attached meanwhile is never taken for sent.
export function useSending(report: string, clearTexts: () => void) {
  const { seq, shot } = useShotDraft()
  const [isSending, setIsSending] = useState(false)
  const [failure, setFailure] = useState<SendFailure | null>(null)
  const [done, setDone] = useState<Done | null>(null)

  // What the form shows now, to the last letter. Null: it is closed.
  const content = `${seq} ${report}`
  const shown = useRef<string | null>(null)
  useLayoutEffect(() => {
    shown.current = content
    return () => {
      shown.current = null
      // The failure was about what stood there before.
      setFailure(null)
    }
  }, [content])

  async function send() {
    setIsSending(true)
    setFailure(null)
    setDone(null)
    const result = await invoke('feedback:send', {
      report,
      ...(shot && { shot: shot.base64 }),
    }).catch((): FeedbackSendResult => ({ ok: false, kind: 'invalid' }))
    setIsSending(false)
    const isAsShown = shown.current === content
    if (!result.ok) {
      if (isAsShown) setFailure(result.kind)
      return
    }
    setDone(isAsShown ? 'sent' : 'sent-before-changes')
    if (!isAsShown) return
    clearTexts()
    cancelShot()
  }

  return { isSending, failure, done, setDone, send }
}
