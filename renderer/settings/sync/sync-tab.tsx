/*
 * Decides what the sync tab shows: nothing until a status is known, the setup choice when no
 * storage is set up or the user starts over, and otherwise a header with either the status or the
 * conflict history. useFleet is called here, above that choice, so its state survives a switch
 * between the two views. The two local hooks follow values in the app store by comparing them
 * while rendering.
 */
import { useState } from 'react'
import { useAppStore } from '../../shell'
import { useSyncConflictStore } from '../../sync'
import { SegmentedControl, useT } from '../../ui'
import { TabHeader } from '../widgets'
import { SyncConflictHistoryTab } from './conflict-history'
import { SyncEmptyState } from './empty-state'
import { StatusView } from './status-view'
import { useFleet } from './use-fleet'

// How this machine shares its store with the user's others. It stores by itself.
export function SyncSettings() {
  const fleet = useFleet()
  const { view, setView } = useView()
  const [isStartingOver, setStartingOver] = useStartingOver()
  const { status } = fleet
  if (!status) return null
  // A storage that is configured but switched off passes this test and gets the view with the
  // enable button.
  if (isStartingOver || !(status.enabled || status.configured)) return <SyncEmptyState />
  return (
    <>
      <SyncHeader view={view} onChange={setView} />
      {view === 'conflicts' ? (
        <SyncConflictHistoryTab />
      ) : (
        <StatusView
          status={status}
          fleet={fleet}
          onEnable={() => void fleet.setEnabled(true)}
          onStartOver={() => setStartingOver(true)}
        />
      )}
    </>
  )
}

type SyncView = 'status' | 'conflicts'

// Starts with the one that was asked for. Another wish takes the place of the user's own choice.
function useView() {
  const wanted = useAppStore(state => state.syncInitialView)
  const [{ view, answered }, setState] = useState({ view: wanted, answered: wanted })
  // Setting state during render makes React run the component again at once, before its children;
  // the comparison with answered stops it from looping.
  if (wanted !== answered) setState({ view: wanted, answered: wanted })

  function setView(chosen: SyncView) {
    // The same wish can come again.
    useAppStore.setState({ syncInitialView: 'status' })
    // Both are reset together. After the wish "conflicts" and a click on "status", store and
    // answered both hold "status", so the next "conflicts" differs again and is followed. With the
    // store left as it was, that second wish would change nothing.
    setState({ view: chosen, answered: 'status' })
  }
  return { view, setView }
}

// Until the wizard has been there.
function useStartingOver() {
  const role = useAppStore(state => state.syncWizardRole)
  const [roleBefore, setRoleBefore] = useState(role)
  const [isStartingOver, setStartingOver] = useState(false)
  if (role !== roleBefore) {
    setRoleBefore(role)
    // Opening the wizard, from null to a role, leaves the flag set; the way back to null clears
    // it, whether the wizard was finished or left.
    if (role === null) setStartingOver(false)
  }
  return [isStartingOver, setStartingOver] as const
}

function SyncHeader({ view, onChange }: { view: SyncView; onChange(view: SyncView): void }) {
  const t = useT()
  const count = useSyncConflictStore(state => state.conflicts.length)
  const conflicts = t('syncSettings.viewConflicts')
  return (
    <TabHeader
      title={t('syncSettings.title')}
      hint={view === 'status' && t('syncSettings.intro')}
      actions={
        <SegmentedControl
          ariaLabel={t('syncSettings.headerAria')}
          items={[
            { id: 'status', label: t('syncSettings.viewStatus') },
            { id: 'conflicts', label: count > 0 ? `${conflicts} · ${count}` : conflicts },
          ]}
          value={view}
          onChange={onChange}
        />
      }
    />
  )
}
