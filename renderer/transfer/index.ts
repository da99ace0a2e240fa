export { offerDragOut } from './drag-out'
