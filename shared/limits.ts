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
export const INGRESS_ID_MAX_CHARS = 128
export const INGRESS_TITLE_MAX_CHARS = 10_000
// Of the JSON text.
export const EDITOR_HISTORY_STATE_LIMIT = 4 * 1024 * 1024
export const NOTE_PERSIST_ENTRIES = 50

const MIB = 1024 * 1024

// Files
// A picture, and any content that comes as bytes instead of from a file on disk.
export const MAX_COPY_BYTES = 25 * MIB
// Larger files on disk are linked, never copied.
export const LARGE_FILE_COPY_CEILING_BYTES = 1024 * MIB
// From this size on the user is asked whether to copy or to link.
export const DEFAULT_LARGE_FILE_PROMPT_MB = 100
export const FOLDER_DROP_MAX_FILES = 500
export const MAX_RASTER_SIDE_PX = 16_384
export const MAX_RASTER_AREA_PX = 64_000_000
// Of `MAX_COPY_BYTES`, and one group of four more.
export const MAX_DATA_IMAGE_BASE64_LENGTH = Math.ceil(MAX_COPY_BYTES / 3) * 4 + 4

// Texts
// The largest text page, in UTF-8. Larger texts are attached as files.
export const MAX_EDIT_TEXT_BYTES = 5 * MIB
// A longer code block in a page has neither linting nor other heavy features.
export const NOTE_CODE_BLOCK_ESCALATE_CHARS = 256 * 1024
export const NOTE_CODE_UNWRAP_MAX_PARAGRAPHS = 5000
// Headings in the outline of a page.
export const OUTLINE_ENTRY_CAP = 500
export const MERMAID_RENDER_MAX_CHARS = 50_000
export const LONGEST_DRAWING_MS = 10_000
export const PAGE_DOC_CONVERT_MAX_CHARS = 2 * MIB
// From this length on a change of the page's format shows that it takes a while.
export const PAGE_CONVERT_BUSY_CHARS = 256 * 1024
export const WRAP_MAX_LINE_CHARS = 1_000_000
// A longer text page has neither grammar nor swatches, and is counted on request.
export const LARGE_CODE_BODY_CHARS = 10 * MIB
// Matches that a search counts. Beyond them it says that there are more.
export const SEARCH_COUNT_CAP = 5000
// Searching inside an attached file: the text on each side of a match, and what can be typed.
export const EXTRACT_WINDOW_CHARS = 500
export const EXTRACT_QUERY_MAX_CHARS = 1024
export const EXTRACT_DELIMITER_MAX_CHARS = 256
// Columns that one cell of a table may take.
export const MAX_CELL_SPAN = 50
// A longer web address is neither opened nor fetched.
export const MAX_URL_CHARS = 2048

export const TRASH_TTL_DAYS = 30

// The master password of the store, in UTF-16 units.
export const MIN_STORAGE_PASSWORD_LENGTH = 8
