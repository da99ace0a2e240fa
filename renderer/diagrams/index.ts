export { renderDiagramExportPng, renderDiagramExportSvg } from './pictures'
export { DiagramPreview } from './preview/diagram-preview'
