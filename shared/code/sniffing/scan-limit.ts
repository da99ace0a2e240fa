// The head of a text says what it is. Reading more would hold up pasting and opening.
export const CONTENT_DETECT_SCAN_CHARS = 64 * 1024
