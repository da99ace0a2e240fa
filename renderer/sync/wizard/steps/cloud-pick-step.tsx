/*
 * Lets the user choose where the synced data goes: a cloud folder that was detected, a folder
 * picked by hand, or a storage on the network. A click on a detected cloud makes a folder
 * selection and gives it straight to runCheck, pickFolder takes care of the second way, and
 * NetworkForm builds its own selection for the third. The buttons for folders are disabled while
 * the wizard is busy.
 */
import { ChevronDown, Cloud, FolderOpen, HardDrive } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import type { DetectedCloud } from '../../../../shared/channels/sync'
import { CutText, cn, ICON_MD, ICON_SM, useT } from '../../../ui'
import { localizedCloudLabel, localizedCloudWarning } from '../cloud-labels'
import { pickFolder, runCheck } from '../wizard'
import { NetworkForm } from './network-form'
import { Badge, LARGE_ICON, LinkButton, type StepProps, StepText, WideButton } from './parts'

export function CloudPickStep({ wizard, state }: StepProps) {
  const { role, clouds, busy, networkForm } = state
  const t = useT()
  // Local to this step, so the list is closed again when the step is mounted anew. Whether the
  // network form is open is kept in the wizard's state, next to what was typed there.
  const [showsClouds, setShowsClouds] = useState(false)
  // There are three cases for clouds: without a list nothing is said, an empty list brings the
  // note that no cloud was found, and a filled one brings the buttons. Picking a folder by hand is
  // possible in all three. The toggle of the network form spreads the old networkForm first,
  // because the object is replaced as a whole: without that, hiding the form would lose the tab
  // and the fields.
  return (
    <>
      <StepText>
        {role === 'founder'
          ? t('syncWizard.pickFounderIntro')
          : `${t('syncWizard.pickJoinIntro')} ${t('syncWizard.pickJoinKeeps')}`}
      </StepText>
      <WideButton
        icon={<Cloud {...LARGE_ICON} />}
        title={t('syncWizard.connectMyCloud')}
        hint={t('syncWizard.connectMyCloudHint')}
        end={<Chevron isOpen={showsClouds} size={ICON_MD} />}
        aria-expanded={showsClouds}
        disabled={busy}
        onClick={() => setShowsClouds(!showsClouds)}
      />
      {showsClouds && (
        <div className="flex flex-col items-start gap-2">
          {clouds && clouds.length > 0 && (
            <div className="w-full overflow-hidden rounded-lg border border-border-control">
              {clouds.map(cloud => (
                <CloudButton
                  key={cloud.zelkoraPath}
                  cloud={cloud}
                  disabled={busy}
                  onClick={() => {
                    // The warning travels inside the selection, and CheckStep shows it from there.
                    // If the cloud has none, the key is left out altogether.
                    const warning = localizedCloudWarning(cloud, t)
                    void runCheck(wizard, {
                      kind: 'folder',
                      folderPath: cloud.zelkoraPath,
                      label: localizedCloudLabel(cloud, t),
                      ...(warning && { warning }),
                    })
                  }}
                />
              ))}
            </div>
          )}
          {clouds?.length === 0 && <StepText>{t('syncWizard.noCloudFound')}</StepText>}
          <LinkButton
            className="my-1 flex items-center gap-1.5"
            disabled={busy}
            onClick={() => void pickFolder(wizard)}
          >
            <FolderOpen aria-hidden size={ICON_SM} />
            {t('syncWizard.pickManualFolder')}
          </LinkButton>
          <p className="text-pretty text-chrome-xs text-subtle">
            {t('syncWizard.folderDelayHint')}
          </p>
        </div>
      )}
      <div className="border-surface-border border-t pt-3">
        <button
          type="button"
          className="flex items-center gap-1.5 rounded-sm text-chrome-sm text-muted hover:text-fg"
          aria-expanded={networkForm.isShown}
          onClick={() =>
            wizard.setState({ networkForm: { ...networkForm, isShown: !networkForm.isShown } })
          }
        >
          <HardDrive aria-hidden size={ICON_SM} />
          {t('syncWizard.manualBackend')}
          <Chevron isOpen={networkForm.isShown} size={ICON_SM} />
        </button>
        {networkForm.isShown && <NetworkForm wizard={wizard} state={state} />}
      </div>
    </>
  )
}

interface CloudButtonProps extends ComponentProps<'button'> {
  cloud: DetectedCloud
}

/**
 * The remaining props are spread last, so disabled and onClick reach the button, and a prop given
 * by the caller wins over one set here.
 */
function CloudButton({ cloud, ...props }: CloudButtonProps) {
  const t = useT()
  // Anything but 'high' gets the warning badge, so a further level of confidence would count as
  // uncertain. The button works the same in both cases.
  const isCertain = cloud.confidence === 'high'
  return (
    <WideButton
      className="rounded-none border-surface-border border-x-0 border-b-0 py-2 first:border-t-0 focus-visible:-outline-offset-2"
      icon={<Cloud aria-hidden size={ICON_MD} />}
      title={localizedCloudLabel(cloud, t)}
      hint={<CutText className="block">{cloud.zelkoraPath}</CutText>}
      end={
        <Badge tone={isCertain ? 'ok' : 'warn'}>
          {t(isCertain ? 'syncWizard.cloudReady' : 'syncWizard.cloudCheck')}
        </Badge>
      }
      {...props}
    />
  )
}

/**
 * Mere decoration, hidden from screen readers: the button around it already says with
 * aria-expanded whether its part is open. It points down when closed and makes half a turn when
 * open.
 */
function Chevron({ isOpen, size }: { isOpen: boolean; size: number }) {
  return (
    <ChevronDown
      aria-hidden
      size={size}
      className={cn(
        'text-subtle transition-transform duration-(--motion-fast)',
        isOpen && 'rotate-180',
      )}
    />
  )
}
