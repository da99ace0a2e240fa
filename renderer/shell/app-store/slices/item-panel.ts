import { PANEL_WIDTH } from '../../../ui'
import { type OpenItemOptions, workspacePorts } from '../../workspace-ports'
import type { Slice } from '../slice'

// The item at the side of board and calendar.
export interface ItemPanelSlice {
  selectedItemId: string | null
  itemPanelOpen: boolean
  itemPanelFullscreen: boolean
  itemPanelWidth: number
  taskPropertiesRailOpen: boolean

  setSelectedItemId(id: string | null): void
  selectItem(id: string | null): void
  // In its editor, wherever it was clicked; an item without one shows at the side.
  openItem(id: string, options?: OpenItemOptions): void
  closeItem(): void
  setItemPanelFullscreen(fullscreen: boolean): void
  setItemPanelWidth(px: number): void
  setTaskPropertiesRailOpen(open: boolean): void
  toggleTaskPropertiesRail(): void
}

export const itemPanelSlice: Slice<ItemPanelSlice> = set => ({
  selectedItemId: null,
  itemPanelOpen: false,
  itemPanelFullscreen: false,
  itemPanelWidth: PANEL_WIDTH.item.default,
  taskPropertiesRailOpen: true,

  setSelectedItemId: id => set({ selectedItemId: id, itemPanelOpen: id !== null }),
  selectItem: selectedItemId => set({ selectedItemId }),
  openItem(id, options = {}) {
    if (workspacePorts.openItem(id, options)) return
    set({
      selectedItemId: id,
      itemPanelOpen: true,
      itemPanelFullscreen: options.fullscreen ?? false,
    })
    workspacePorts.captureLocation()
  },
  closeItem() {
    set({ selectedItemId: null, itemPanelOpen: false, itemPanelFullscreen: false })
    workspacePorts.captureLocation()
  },
  setItemPanelFullscreen: itemPanelFullscreen => set({ itemPanelFullscreen }),
  setItemPanelWidth: itemPanelWidth => set({ itemPanelWidth }),
  setTaskPropertiesRailOpen: taskPropertiesRailOpen => set({ taskPropertiesRailOpen }),
  toggleTaskPropertiesRail: () =>
    set(state => ({ taskPropertiesRailOpen: !state.taskPropertiesRailOpen })),
})
