import { createContext, useContext, useState } from 'react'
import { useAppStore } from '../../shell'

// Where the properties of a pane's page stand: beside it, or laid over it while the pane is too
// narrow for both. There they come only when they are asked for, and go with the page.
export interface RailPlace {
  isOver: boolean
  isOpen: boolean
  open(): void
  toggle(): void
}

export function usePlaceOfRail(itemId: string | null, isOver: boolean): RailPlace {
  const isOpenBeside = useAppStore(state => state.taskPropertiesRailOpen)
  const [openOver, setOpenOver] = useState<string | null>(null)
  if (openOver !== null && (openOver !== itemId || !isOver)) setOpenOver(null)
  if (isOver) {
    const isOpen = openOver !== null
    const open = () => setOpenOver(itemId)
    return { isOver, isOpen, open, toggle: () => setOpenOver(isOpen ? null : itemId) }
  }
  const { setTaskPropertiesRailOpen, toggleTaskPropertiesRail } = useAppStore.getState()
  const open = () => setTaskPropertiesRailOpen(true)
  return { isOver, isOpen: isOpenBeside, open, toggle: toggleTaskPropertiesRail }
}

const RailPlaceContext = createContext<RailPlace | null>(null)
export const RailPlaceProvider = RailPlaceContext.Provider

export function useRailPlace(): RailPlace | null {
  return useContext(RailPlaceContext)
}
