/*
 * Hands the side panel's view to the shell when imported.
 */
import { registerArea } from '../shell'
import { SidePanel } from './side-panel'

registerArea({ id: 'side-panel', view: SidePanel })
