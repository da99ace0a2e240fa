export { ReadOnlyDiagram } from './read-only-diagram'
