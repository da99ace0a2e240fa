/*
 * Shows the storage that was chosen and what the check found out about it. All of it is drawn from
 * the wizard's state: selection says what is checked, busy that the check is still going on, and
 * probe what came back. A founder whose storage already has a manifest is offered to join instead.
 */
import { Cloud, HardDrive, ShieldCheck } from 'lucide-react'
import { CutText, ICON_MD, useT } from '../../../ui'
import { checkRows } from '../storage-verdict'
import { joinInstead } from '../wizard'
import { CheckList, LinkButton, Spinner, type StepProps, StepText, WarningNote } from './parts'

export function CheckStep({ wizard, state }: StepProps) {
  const t = useT()
  const { role, selection, probe, busy } = state
  // Nothing to draw before a storage is chosen; below this line the compiler knows that selection
  // is set, and isFolder narrows it further to the kind that has folderPath and warning.
  if (!selection) return null
  const isFolder = selection.kind === 'folder'
  const Icon = isFolder ? Cloud : HardDrive
  const rows = checkRows(state, t)
  // The rows, the offer to join and the note on durability wait for busy to end, so no verdict
  // stands beside the spinner. Not every kind of probe has ok, hence the test with "in" before it
  // is read. A format that is too new rules out both the offer and the note.
  return (
    <>
      <div className="flex min-w-0 items-start gap-2.5">
        <Icon aria-hidden size={ICON_MD} className="mt-0.5 text-subtle" />
        <div className="min-w-0">
          <p className="font-current">{selection.label}</p>
          {isFolder && (
            <CutText className="block text-chrome-xs text-subtle">{selection.folderPath}</CutText>
          )}
        </div>
      </div>
      {busy && (
        <p role="status" className="flex items-center gap-2.5 text-muted">
          <Spinner />
          {t('syncWizard.checking')}
        </p>
      )}
      {!busy && rows.length > 0 && <CheckList checks={rows} />}
      {!busy && role === 'founder' && probe?.manifestExists && !probe.formatTooNew && (
        <LinkButton className="self-start" onClick={() => void joinInstead(wizard)}>
          {t('syncEmpty.joinTitle')} →
        </LinkButton>
      )}
      {!busy && probe && 'ok' in probe && probe.ok && !probe.formatTooNew && (
        <DurabilityNote isDurable={probe.conditionalWrites} />
      )}
      {isFolder && selection.warning && <WarningNote>{selection.warning}</WarningNote>}
      {role === 'join' && (
        <StepText className="text-chrome-sm">{t('syncWizard.checkJoinHint')}</StepText>
      )}
    </>
  )
}

/**
 * isDurable is the probe's conditionalWrites. A storage without them still passes the check, but
 * gets a warning in place of the green line.
 */
function DurabilityNote({ isDurable }: { isDurable: boolean }) {
  const t = useT()
  if (!isDurable) return <WarningNote>{t('syncWizard.verdictBestEffort')}</WarningNote>
  return (
    <p className="flex items-start gap-2.5 text-pretty text-chrome-sm text-success">
      <ShieldCheck aria-hidden size={ICON_MD} className="mt-px" />
      {t('syncWizard.verdictDurable')}
    </p>
  )
}
