export { MacTitleBand, useMacTitleRow } from './mac-title-row'
export { Topbar } from './topbar'
export { useUiZoom } from './use-ui-zoom'
export { ViewRail } from './view-rail'
