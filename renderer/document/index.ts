export * from '../../shared/pages/preview-messages'
export {
  buildLossConfirmMessage,
  detectConversionLosses,
} from './conversion-loss'
export { readLiveBody } from './live-body'
export { drawMermaidFile, renderMermaidSvg } from './mermaid-render'
export { destroyMermaidView, renderMermaidView } from './mermaid-view'
export { loadPageLook } from './page-look'
export { PageEmbedPreview } from './page-preview'
export {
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
