export { docToXlsxSheets } from './tables/contents/page-sheets'
