export * from '../../shared/pages/preview-messages'
export {
  buildLossConfirmMessage,
  type ConversionLossReport,
  detectConversionLosses,
} from './conversion-loss'
export { readLiveBody } from './live-body'
export type { MermaidViewMode } from './mermaid-layout'
export { drawMermaidFile, type MermaidRenderResult, renderMermaidSvg } from './mermaid-render'
export { destroyMermaidView, MERMAID_VIEW_CLASS, renderMermaidView } from './mermaid-view'
export { loadPageLook } from './page-look'
export { PageEmbedPreview } from './page-preview'
export {
  buildPreviewBodyHtml,
  buildPreviewSrcDoc,
  documentAround,
  hasDocumentStructureTags,
  isSvgSource,
  type PreviewGround,
  type PreviewMode,
} from './preview-document'
export { passFramePresses } from './preview-keys'
export { buildSpreadsheetPreview } from './sheet-preview'
export { svgFileText } from './svg-file-text'
