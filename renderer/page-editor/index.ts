export { RichPage } from './page/rich-page'
