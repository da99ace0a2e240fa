/*
 * Shows the short code that a device asking to be let in has to compare, and a waiting view as
 * long as there is none. Which of the two shows depends only on `sas` in the wizard's state: null
 * brings the spinner and the way out by phrase, a string brings the code with buttons to copy it
 * or ask for another. The code isn't fetched here. The links hand the wizard's store over to
 * `leaveForPhrase` and `startJoin`, and the view changes when the state does.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button, ICON_MD, Tip, useT } from '../../../ui'
import { SasCode } from '../../sas-code'
import { leaveForPhrase, startJoin } from '../enrolment'
import { Framed, LinkButton, Spinner, type StepProps, StepText } from './parts'

export function SasCompareStep(props: StepProps) {
  const { sas } = props.state
  // `sas` is passed once more after the spread, already checked for null, so that `Compare` gets a
  // plain string and needs no check of its own.
  return sas === null ? <Waiting {...props} /> : <Compare {...props} sas={sas} />
}

function Waiting({ wizard, state: { sasSlow } }: StepProps) {
  const t = useT()
  return (
    <>
      <div className="py-4">
        <SasCode className="text-subtle">••••••</SasCode>
        <p role="status" className="mt-3 flex items-center justify-center gap-2.5 text-muted">
          <Spinner />
          {t('syncWizard.sasWaiting')}
        </p>
      </div>
      <Framed role="status" className="text-pretty text-chrome-sm text-muted">
        <p>{t('syncWizard.sasSlowHint')}</p>
        {sasSlow && <p className="mt-1.5 text-warning">{t('syncWizard.sasSlowMore')}</p>}
      </Framed>
      <LinkButton className="self-center text-center" onClick={() => leaveForPhrase(wizard)}>
        {t('syncWizard.sasUsePhrase')}
      </LinkButton>
    </>
  )
}

function Compare({ wizard, state: { busy }, sas }: StepProps & { sas: string }) {
  const t = useT()
  return (
    <>
      <div className="py-4" role="status">
        <p className="text-center text-muted">{t('syncWizard.compareCode')}</p>
        {/* The code stands in the middle, whatever is beside it. */}
        <div className="mt-2 grid grid-cols-[1fr_auto_1fr] items-center gap-2">
          <SasCode className="col-start-2">{sas}</SasCode>
          <CopyCode sas={sas} />
        </div>
      </div>
      <StepText>{t('syncWizard.sasCompareHint')}</StepText>
      <LinkButton
        className="self-center text-chrome-xs"
        disabled={busy}
        onClick={() => void startJoin(wizard)}
      >
        {t('syncWizard.sasRefresh')}
      </LinkButton>
    </>
  )
}

const COPIED_MS = 1500

function CopyCode({ sas }: { sas: string }) {
  const t = useT()
  const [copiedAt, setCopiedAt] = useState<number | null>(null)
  useEffect(() => {
    // A second click sets a new time, which runs the effect again, and its cleanup drops the older
    // timer. Copied at 0 ms and again at 1000 ms, the check mark goes at 2500 ms, not at 1500.
    if (copiedAt === null) return
    const timer = setTimeout(() => setCopiedAt(null), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copiedAt])

  async function copy() {
    try {
      await navigator.clipboard.writeText(sas)
      // Reached only when the write went through: if the clipboard refuses, the icon never claims
      // a copy.
      setCopiedAt(Date.now())
    } catch {
      // The code is there to be read, not to be carried over.
    }
  }

  const Icon = copiedAt === null ? Copy : Check
  return (
    <Tip content={t('syncWizard.copyTip')}>
      <Button
        size="sm"
        className="justify-self-start"
        aria-label={t('syncWizard.copyCodeAria')}
        onClick={() => void copy()}
      >
        <Icon aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}
