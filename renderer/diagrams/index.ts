export { DiagramPreview } from './preview/diagram-preview'
