import { registerItemEditor } from '../workspace'
import { ReadOnlyDiagram } from './read-only-diagram'

// Not an area yet: until one can draw, nothing leads to new diagrams.
registerItemEditor({ kind: 'diagram', component: ReadOnlyDiagram })
