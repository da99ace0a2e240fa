import { MAX_EDIT_TEXT_BYTES } from '../../items'

// What editors, attachments and pastes take. Several of these are named in messages.

const MIB = 1024 * 1024

// Bytes without a path on disk: larger ones are refused.
export const MAX_COPY_BYTES = 25 * MIB
// Larger files are linked, never copied.
export const LARGE_FILE_COPY_CEILING_BYTES = 1024 * MIB
// From this size on the user is asked whether to copy or to link.
export const DEFAULT_LARGE_FILE_PROMPT_MB = 100
export const FOLDER_DROP_MAX_FILES = 500
export { MAX_EDIT_TEXT_BYTES }
// A longer code block in a page has neither linting nor other heavy features.
export const NOTE_CODE_BLOCK_ESCALATE_CHARS = 256 * 1024
export const MERMAID_RENDER_MAX_CHARS = 50_000
// A longer paste is taken as it is: no lists, grids or tables are looked for in it.
export const NOTE_PASTE_PAGE_CHARS = 2 * MIB
export const PAGE_DOC_CONVERT_MAX_CHARS = NOTE_PASTE_PAGE_CHARS
// From this length on a change of the page's format shows that it takes a while.
export const PAGE_CONVERT_BUSY_CHARS = 256 * 1024
export const WRAP_MAX_LINE_CHARS = 1_000_000
export const NOTE_CODE_UNWRAP_MAX_PARAGRAPHS = 5000
export const EXTRACT_WINDOW_CHARS = 500
export const EXTRACT_QUERY_MAX_CHARS = 1024
export const EXTRACT_DELIMITER_MAX_CHARS = 256
export const MAX_REMOTE_IMAGE_URL_LENGTH = 2048
export const MAX_RASTER_SIDE_PX = 16_384
export const MAX_RASTER_AREA_PX = 64_000_000
// Of `MAX_COPY_BYTES`, and one group of four more.
export const MAX_DATA_IMAGE_BASE64_LENGTH = Math.ceil(MAX_COPY_BYTES / 3) * 4 + 4
// Of the JSON text.
export const EDITOR_HISTORY_STATE_LIMIT = 4 * MIB
export const NOTE_PERSIST_ENTRIES = 50
