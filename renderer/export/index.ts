export { runSiteExport } from './site/export-site'
