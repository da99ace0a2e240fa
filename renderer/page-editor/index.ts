export { picturesArrived } from './images/arriving-pictures'
export { toggleOutline } from './navigation/outline-panes'
export { RichPage } from './page/rich-page'
