export { detectContent } from './detect-content'
export {
  extractJsonCandidate,
  isValidJson,
  normalizeJsonInput,
  parsesAsJson,
} from './json'
export {
  containsXmlMarkup,
  isHtmlNoteBody,
  looksLikeHtmlDocument,
  looksLikeXmlDocument,
} from './markup'
export { looksLikeMermaid } from './mermaid'
export { CONTENT_DETECT_SCAN_CHARS } from './scan-limit'
export { looksLikeYaml, YAML_KEY_LINE } from './yaml'
