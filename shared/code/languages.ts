// One vocabulary for the languages of code: text pages, code blocks, Markdown
// fences and exported files name them alike.

export const CODE_PAGE_LANGUAGES = [
  // Data and markup
  'json',
  'yaml',
  'toml',
  'xml',
  'html',
  'css',
  'markdown',
  // Programming languages
  'javascript',
  'typescript',
  'python',
  'php',
  'ruby',
  'java',
  'go',
  'rust',
  'cpp',
  'sql',
  'bash',
  // Windows scripts
  'powershell',
  'batch',
  // Configuration and diagrams
  'dockerfile',
  'ini',
  'mermaid',
] as const
export type CodeLanguage = (typeof CODE_PAGE_LANGUAGES)[number]

// What a code block inside a document may have.
export const NOTE_CODE_LANGUAGES = ['plaintext', ...CODE_PAGE_LANGUAGES] as const
export type NoteCodeLanguage = (typeof NOTE_CODE_LANGUAGES)[number]

const PAGE_ONLY_LANGUAGES = ['log', 'plain', 'diff'] as const

// What a text page may have.
export const PAGE_CODE_LANGUAGES = [...CODE_PAGE_LANGUAGES, ...PAGE_ONLY_LANGUAGES] as const
export type TextPageLanguage = (typeof PAGE_CODE_LANGUAGES)[number]

const tagsByLanguage: Record<CodeLanguage, string> = {
  json: 'json',
  yaml: 'yaml yml',
  toml: 'toml',
  xml: 'xml',
  html: 'html htm',
  css: 'css scss less',
  markdown: 'markdown md',
  javascript: 'javascript js jsx mjs cjs',
  typescript: 'typescript ts tsx',
  python: 'python py',
  php: 'php',
  ruby: 'ruby rb',
  java: 'java',
  go: 'go golang',
  rust: 'rust rs',
  cpp: 'cpp c++ cxx cc c h hpp',
  sql: 'sql',
  bash: 'bash sh shell zsh',
  // Not "ps": as an extension it names PostScript.
  powershell: 'powershell pwsh ps1 psm1 psd1',
  batch: 'batch bat cmd dosbatch dos',
  dockerfile: 'dockerfile docker',
  ini: 'ini cfg conf properties',
  mermaid: 'mermaid mmd',
}

// Tags of Markdown fences and file names, with the language each gives.
export const FENCE_LANG: ReadonlyMap<string, CodeLanguage> = new Map(
  CODE_PAGE_LANGUAGES.flatMap(language =>
    tagsByLanguage[language].split(' ').map(tag => [tag, language] as const),
  ),
)

// The extension under which code of a language is saved as a file.
export const LANG_FILE_EXT: Record<NoteCodeLanguage, string> = {
  plaintext: 'txt',
  json: 'json',
  yaml: 'yaml',
  toml: 'toml',
  xml: 'xml',
  html: 'html',
  css: 'css',
  markdown: 'md',
  javascript: 'js',
  typescript: 'ts',
  python: 'py',
  php: 'php',
  ruby: 'rb',
  java: 'java',
  go: 'go',
  rust: 'rs',
  cpp: 'cpp',
  sql: 'sql',
  bash: 'sh',
  powershell: 'ps1',
  batch: 'bat',
  dockerfile: 'dockerfile',
  ini: 'ini',
  mermaid: 'mmd',
}

// File kinds, as `fileExtensionOf` gives them, that open as text pages.
export const TEXT_FILE_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    'log mmd mermaid puml dsl ' +
    'txt text json jsonl ndjson xml yaml yml toml ini conf cfg config properties env csv tsv md ' +
    'markdown sql sh bash zsh ps1 psm1 psd1 bat cmd ' +
    'js mjs cjs ts tsx jsx html htm css scss less py go rs java php rb c h cpp hpp cc cs kt swift ' +
    'dockerfile gradle gitignore patch diff'
  ).split(' '),
)

// Those that can be shown as tables.
const SPREADSHEET_EXTENSIONS = ['xlsx', 'xls', 'ods', 'csv']

export function isSpreadsheetFile(name: string): boolean {
  return SPREADSHEET_EXTENSIONS.includes(fileExtensionOf(name))
}

const noteLanguages: ReadonlySet<unknown> = new Set(NOTE_CODE_LANGUAGES)
const pageOnlyLanguages: ReadonlySet<unknown> = new Set(PAGE_ONLY_LANGUAGES)

export function isNoteCodeLanguage(value: unknown): value is NoteCodeLanguage {
  return noteLanguages.has(value)
}

export function isKnownCodeLanguage(value: unknown): value is NoteCodeLanguage | TextPageLanguage {
  return noteLanguages.has(value) || pageOnlyLanguages.has(value)
}

export function fenceLanguage(tag: string): NoteCodeLanguage | null {
  const name = tag.trim().toLowerCase()
  return FENCE_LANG.get(name) ?? (isNoteCodeLanguage(name) ? name : null)
}

// What a block of code is called after the word that came with it. A language that has no colours here
// keeps its name, so that it can go out again.
export function blockLanguage(tag: string): string {
  // What follows it is for other programs: "js {1,3}", "rust,ignore".
  const [name = ''] = tag
    .trim()
    .toLowerCase()
    .split(/[\s,{]/)
  const isName = /^[a-z][a-z\d+#.-]{0,30}$/.test(name) && !NO_LANGUAGES.has(name)
  return fenceLanguage(name) ?? (isName ? name : 'plaintext')
}
const NO_LANGUAGES = new Set(['text', 'txt', 'plain', 'none'])

// The kind of a file by its name. "" for a name without an extension.
export function fileExtensionOf(name: string): string {
  const file = name.toLowerCase().trim()
  if (['dockerfile', 'makefile', '.env'].includes(file)) return 'dockerfile'
  if (['.gitignore', '.gitattributes', '.gitmodules'].includes(file)) return 'gitignore'
  const dot = file.lastIndexOf('.')
  return dot > 0 ? file.slice(dot + 1) : ''
}
