export * from '../../shared/pages/preview-messages'
export {
  buildLossConfirmMessage,
  type ConversionLossReport,
  detectConversionLosses,
} from './conversion-loss'
export type { MermaidViewMode } from './mermaid-layout'
export { type MermaidRenderResult, renderMermaidSvg } from './mermaid-render'
export { destroyMermaidView, MERMAID_VIEW_CLASS, renderMermaidView } from './mermaid-view'
export {
  buildPreviewBodyHtml,
  buildPreviewSrcDoc,
  hasDocumentStructureTags,
  isSvgSource,
  type PreviewMode,
  type PreviewOptions,
} from './preview-document'
export { prettyPrintStructured } from './structured-text'
export { prettyPrintJson, type TextTransformResult } from './structured-text/json'
export { prettyPrintXml } from './structured-text/xml'
