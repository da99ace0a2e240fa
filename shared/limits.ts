// The sizes that more than one part of the program holds to.

// What a page can send.
export const PAYLOAD_ID_MAX_CHARS = 128
export const ITEM_TITLE_MAX_CHARS = 64_000_000
export const ITEM_BODY_MAX_CHARS = 64_000_000
export const LABEL_NAME_MAX_CHARS = 1_000
// Names that came with older data can be longer than new ones.
export const LABEL_NAME_UPDATE_MAX_CHARS = 10_000
export const ITEM_LABELS_MAX = 1_000
export const ITEM_LABELS_UPDATE_MAX = 10_000
export const BULK_PATCH_LABELS_MAX = 1_000
export const ITEM_CHECKLIST_MAX = 1_000
export const ITEM_CHECKLIST_TEXT_MAX_CHARS = 10_000
export const COLLECTION_MAX_IDS = 100_000
export const REORDER_MAX_GROUPS = 8
export const REORDER_MAX_IDS = 1_000
export const REORDER_FOLDERS_MAX_IDS = 10_000
export const BOARD_REORDER_MAX_GROUPS = 16
export const CHAT_MESSAGE_MAX_CHARS = 1_000_000
// A prompt can stand before the typed text.
export const CHAT_REQUEST_MAX_CHARS = CHAT_MESSAGE_MAX_CHARS + 1_000
export const CHAT_PINNED_MAX = 100
export const SCHEDULE_MOMENT_MAX_CHARS = 64
export const INGRESS_EXTENSION_IDS_MAX = 16
// Of the JSON text.
export const EDITOR_HISTORY_STATE_LIMIT = 4 * 1024 * 1024

// A picture, and any content that comes as bytes instead of from a file on disk.
export const MAX_COPY_BYTES = 25 * 1024 * 1024
// A longer web address is neither opened nor fetched.
export const MAX_URL_CHARS = 2048

export const TRASH_TTL_DAYS = 30
