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
