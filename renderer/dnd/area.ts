/*
 * Registers DragOverlay with the shell as a side effect of import.
 */
import { registerArea } from '../shell'
import { DragOverlay } from './drag-overlay'

registerArea({ id: 'dnd', overlays: [DragOverlay] })
