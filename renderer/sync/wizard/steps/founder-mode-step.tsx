/*
 * Offers two ways to keep the key and stores the choice as the boolean cloudKey in the wizard's
 * state. The buttons act as one radio group: a click sets the mode of that button, an arrow key
 * flips to the other one and takes the focus along. The component holds no choice of its own, so
 * the button that is marked follows from the state it is given. While busy, neither clicks nor
 * arrows change anything.
 */
import { Cloud, KeyRound, type LucideIcon, ShieldCheck } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import type { MessageKey } from '../../../../shared/messages'
import { cn, useT } from '../../../ui'
import {
  Badge,
  LARGE_ICON,
  StepHeading,
  type StepProps,
  StepText,
  WarningNote,
  WideButton,
} from './parts'

interface KeyMode {
  cloudKey: boolean
  icon: LucideIcon
  title: MessageKey
  badge: MessageKey
  hint: MessageKey
}

/**
 * One entry for true and one for false. The arrow keys rely on this by negating cloudKey; a third
 * mode would need another kind of value and another way to move.
 */
const MODES: readonly KeyMode[] = [
  {
    cloudKey: true,
    icon: Cloud,
    title: 'syncWizard.modeBackupTitle',
    badge: 'syncWizard.modeBackupBadge',
    hint: 'syncWizard.modeBackupHint',
  },
  {
    cloudKey: false,
    icon: ShieldCheck,
    title: 'syncWizard.modePrivacyTitle',
    badge: 'syncWizard.modePrivacyBadge',
    hint: 'syncWizard.modePrivacyHint',
  },
]

export function FounderModeStep({ wizard, state: { cloudKey, busy, error } }: StepProps) {
  const t = useT()
  const group = useRef<HTMLDivElement>(null)

  // One of a group of radio buttons has the keyboard, and the arrows lead to the other.
  function onKeyDown(event: KeyboardEvent) {
    if (!event.key.startsWith('Arrow') || busy) return
    // The arrow keys would otherwise scroll as well.
    event.preventDefault()
    wizard.setState({ cloudKey: !cloudKey })
    // React draws the new state after this handler, so the page still has the old marks and the
    // button with aria-checked="false" is the one just chosen. Going from true to false, the
    // search finds the second button. After a redraw it would find the one that was left.
    group.current?.querySelector<HTMLElement>('[aria-checked="false"]')?.focus()
  }

  return (
    <>
      <StepHeading icon={KeyRound}>{t('syncWizard.founderModeQuestion')}</StepHeading>
      <div
        ref={group}
        role="radiogroup"
        aria-label={t('syncWizard.keyModeGroupAria')}
        className="flex flex-col gap-2"
        onKeyDown={onKeyDown}
      >
        {MODES.map(({ icon: Icon, ...mode }) => {
          // Tab stops at the chosen button alone. The other has tabIndex -1, which takes it out of
          // the tab order but still lets onKeyDown focus it.
          const isChosen = mode.cloudKey === cloudKey
          return (
            <WideButton
              key={mode.title}
              role="radio"
              aria-checked={isChosen}
              tabIndex={isChosen ? 0 : -1}
              className={cn(
                'items-start',
                isChosen && 'border-accent bg-selected enabled:hover:bg-selected',
              )}
              icon={<Icon {...LARGE_ICON} className={cn(isChosen && 'text-accent')} />}
              title={
                <span className="flex flex-wrap items-center gap-2">
                  {t(mode.title)}
                  <Badge>{t(mode.badge)}</Badge>
                </span>
              }
              hint={t(mode.hint)}
              disabled={busy}
              onClick={() => wizard.setState({ cloudKey: mode.cloudKey })}
            />
          )
        })}
      </div>
      <StepText className="text-chrome-xs text-subtle">
        {t('syncWizard.founderModeChangeLater')}
      </StepText>
      {error && <WarningNote>{error}</WarningNote>}
    </>
  )
}
