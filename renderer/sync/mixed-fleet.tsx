import { useState } from 'react'
import {
  PROJECT_COLUMNS_MIN_APP_VERSION,
  SPACE_COLUMNS_MIN_APP_VERSION,
} from '../../shared/projects/spaces'
import { useAppStore } from '../shell'
import { ConfirmDialog, useT } from '../ui'

// Columns of their own that some spaces or projects have. Older versions of the program don't
// know them, and may reset what is in them.
export type MixedFleetKind = 'spaces' | 'projects' | 'both'

// Null: there is nothing to warn of.
function mixedFleetKind(
  { kanbanBySpace, kanbanColumnsByProject } = useAppStore.getState(),
): MixedFleetKind | null {
  const [hasSpaces, hasProjects] = [kanbanBySpace, kanbanColumnsByProject].map(
    sets => Object.keys(sets).length > 0,
  )
  if (hasSpaces) return hasProjects ? 'both' : 'spaces'
  return hasProjects ? 'projects' : null
}

const WARNINGS = {
  spaces: 'board.mixedFleetWarning',
  projects: 'board.mixedFleetWarningProjects',
  both: 'board.mixedFleetWarningBoth',
} as const

interface MixedFleetConfirmProps {
  // Null: closed.
  kind: MixedFleetKind | null
  confirmLabel: string
  onConfirm(): void
  onCancel(): void
}

function MixedFleetConfirm({ kind, ...props }: MixedFleetConfirmProps) {
  const t = useT()
  const versions = {
    version: kind === 'projects' ? PROJECT_COLUMNS_MIN_APP_VERSION : SPACE_COLUMNS_MIN_APP_VERSION,
    spaceVersion: SPACE_COLUMNS_MIN_APP_VERSION,
    projectVersion: PROJECT_COLUMNS_MIN_APP_VERSION,
  }
  return (
    <ConfirmDialog
      open={kind !== null}
      title={t('board.mixedFleetTitle')}
      message={kind ? t(WARNINGS[kind], versions) : ''}
      {...props}
    />
  )
}

// Whatever switches sync on goes through `pass`: it runs at once, or when the user has read the
// warning. `confirm` is the dialog, to be drawn anywhere.
export function useMixedFleetGate(confirmLabel: string) {
  const [asked, setAsked] = useState<{ kind: MixedFleetKind; action: () => void } | null>(null)

  function pass(action: () => void) {
    const kind = mixedFleetKind()
    if (kind) setAsked({ kind, action })
    else action()
  }

  const confirm = (
    <MixedFleetConfirm
      kind={asked?.kind ?? null}
      confirmLabel={confirmLabel}
      onConfirm={() => {
        setAsked(null)
        asked?.action()
      }}
      onCancel={() => setAsked(null)}
    />
  )
  return { pass, confirm }
}
