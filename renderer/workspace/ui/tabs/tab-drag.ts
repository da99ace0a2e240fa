// What a dragged tab carries: its item id, as the text of one type or both.

// Within its own bar, and to the edges of a single pane.
export const TAB_REORDER_MIME = 'application/x-zelkora-tab-reorder'
// Into the other pane.
export const TAB_DRAG_MIME = 'application/x-zelkora-tab'
