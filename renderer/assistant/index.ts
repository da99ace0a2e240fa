export { loadModes } from './mode-store'
