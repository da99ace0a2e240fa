// Where the window can be taken hold of and moved, if its frame leaves that to the page.
export const DRAG_CLASS = '[-webkit-app-region:drag]'
export const NO_DRAG_CLASS = '[-webkit-app-region:no-drag]'
