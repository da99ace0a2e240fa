// What can be done with a text, by its language.
export interface CodeCaps {
  canFormat: boolean
  canFold: boolean
  canConvertToYaml: boolean
  canConvertToJson: boolean
  isLog: boolean
  isMarkupPreview: boolean
  isDiagramPreview: boolean
}

export type CodePreviewKind = 'markup' | 'diagram'

const FORMATTABLE = new Set(['json', 'xml'])

// Left out are those without blocks of braces, where folding would find nothing.
const FOLDABLE = new Set(
  (
    'json xml yaml javascript typescript html css markdown python php java go rust cpp sql ' +
    'ini bash ruby powershell'
  ).split(' '),
)

export function capsFor(language: string): CodeCaps {
  return {
    canFormat: FORMATTABLE.has(language),
    canFold: FOLDABLE.has(language),
    canConvertToYaml: language === 'json',
    canConvertToJson: language === 'yaml',
    isLog: language === 'log',
    isMarkupPreview: language === 'html' || language === 'markdown',
    isDiagramPreview: language === 'mermaid',
  }
}

export function codePreviewKind(language: string | null | undefined): CodePreviewKind | null {
  const { isMarkupPreview, isDiagramPreview } = capsFor(language ?? '')
  if (isMarkupPreview) return 'markup'
  return isDiagramPreview ? 'diagram' : null
}
