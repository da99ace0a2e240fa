import { PANEL_WIDTH } from '../../../ui'
import { type OpenItemOptions, workspacePorts } from '../../workspace-ports'
import type { Slice } from '../slice'

// The item at the side of board and calendar.
export interface ItemPanelSlice {
  // Null: nothing is there.
  selectedItemId: string | null
  // The panel covers board and calendar.
  itemPanelFullscreen: boolean
  itemPanelWidth: number
  taskPropertiesRailOpen: boolean

  // In its editor, wherever it was clicked; an item without one shows at the side.
  openItem(id: string, options?: OpenItemOptions): void
  closeItem(): void
  setItemPanelWidth(px: number): void
  setTaskPropertiesRailOpen(open: boolean): void
  toggleTaskPropertiesRail(): void
}

export const itemPanelSlice: Slice<ItemPanelSlice> = set => ({
  selectedItemId: null,
  itemPanelFullscreen: false,
  itemPanelWidth: PANEL_WIDTH.item.default,
  taskPropertiesRailOpen: true,

  openItem: (id, options = {}) => workspacePorts.openItem(id, options),
  closeItem() {
    set({ selectedItemId: null, itemPanelFullscreen: false })
    workspacePorts.captureLocation()
  },
  setItemPanelWidth: itemPanelWidth => set({ itemPanelWidth }),
  setTaskPropertiesRailOpen: taskPropertiesRailOpen => set({ taskPropertiesRailOpen }),
  toggleTaskPropertiesRail: () =>
    set(state => ({ taskPropertiesRailOpen: !state.taskPropertiesRailOpen })),
})
