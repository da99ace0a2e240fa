export { type ContentKind, detectContent } from './detect-content'
export {
  extractJsonCandidate,
  isValidJson,
  normalizeJsonInput,
  type Parsed,
  parseJsonCandidate,
  parsesAsJson,
} from './json'
export {
  analyzeLogLine,
  countStackFrames,
  FRAME_LINE_MAX_CHARS,
  isLogLevelWord,
  type LogLevel,
  type LogLevelWord,
  type LogLineInfo,
  levelFromKeyword,
  looksLikeLog,
  looksLikeStacktrace,
  type TextRange,
} from './log'
export {
  containsXmlMarkup,
  isHtmlNoteBody,
  looksLikeHtmlDocument,
  looksLikeXmlDocument,
} from './markup'
export { looksLikeMermaid } from './mermaid'
export { CONTENT_DETECT_SCAN_CHARS } from './scan-limit'
export { looksLikeYaml, YAML_KEY_LINE } from './yaml'
