export { MacTitleBand, useMacTitleRow } from './mac-title-row'
export { Topbar } from './topbar'
export { ViewRail } from './view-rail'
