// What a transaction says about itself to parts that did not make it.

// An undo or redo: never a step of its own.
export const NOTE_HISTORY_APPLY_TR = 'zelkora-history-apply'
// The change can't be undone: the history begins anew.
export const NOTE_HISTORY_IRREVERSIBLE_TR = 'zelkora-history-irreversible'
// A block got the id by which a link can lead to it.
export const ANCHOR_ASSIGN_TR = 'zelkora-anchor-assign'
// A picture from another store got its content here.
export const PICTURE_TAKEN_OVER_TR = 'zelkora-picture-taken-over'
// The chip of a link leads to another file.
export const FILE_BOUND_TR = 'zelkora-file-bound'
// The page only got back what is never stored of it.
export const UNSTORED_TR = 'zelkora-unstored'
// What the program had added to the typed text went again.
export const ADDED_SIGNS_TR = 'zelkora-added-signs'
// A pasted picture arrived in the background.
export const PENDING_IMAGE_TR = 'zelkora-pending-image-resolve'
// Files that come together, and colours of one choice: all with the same key are one step of the
// history.
export const FILES_TR = 'zelkora-files'
export const COLOR_GESTURE_TR = 'zelkora-color-gesture'
export const BLOCK_MOVE_TR = 'zelkora-block-move'
// What was selected gives way to a letter or line that comes next: both are one step of the history.
export const PASTE_ROOM_TR = 'zelkora-paste-room'
// One of several changes by others. In between a table can lack cells.
export const OUTSIDE_TR = 'zelkora-outside'
// The selection changes without being scrolled into view.
export const SCROLL_SUPPRESS_TR = 'zelkora-scroll-suppress'
// Text typed outside the page's own lines: in the editor of a code block, below a picture. Holds
// the type of the input.
export const NOTE_CODE_MIRROR_TR = 'zelkora-code-mirror'
// What was typed there without moving the caret: an object of its own for each such run.
export const NOTE_CODE_RUN_TR = 'zelkora-code-run'
// How a code block shows its text: what is folded, the language found for it. Undone together
// with the text.
export const NOTE_CODE_LOOKS_TR = 'zelkora-code-looks'
// The rows of a table in another order. In a large page its text is told after a pause, as with
// typing: reading thousands of cells takes as long as drawing them.
export const TABLE_ORDER_TR = 'zelkora-table-order'
// Rows shown against the filter of their table.
export const TABLE_FILTER_EXEMPT_TR = 'zelkora-table-filter-exempt'
