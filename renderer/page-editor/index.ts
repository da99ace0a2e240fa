export { docToXlsxSheets } from './tables/page-sheets'
