export { flashAnchorTarget, scrollToAnchorTarget } from './anchor-flash'
export {
  type AutosizeOptions,
  type AutosizeResult,
  calcAutosizeHeight,
  useAutosize,
} from './autosize'
export { ConfirmDialog, type ConfirmDialogProps } from './confirm-dialog'
export * from './context-menu'
export * from './controls'
export {
  DOM_TIP_ATTR,
  installDomTips,
  type ResolvedTip,
  setDomTip,
  type TipResolver,
} from './dom-tips'
export {
  ESC_OWNER_ATTR,
  isAnyModalOpen,
  isInsideEscOwner,
  MENU_EXIT_MS,
  prefersReducedMotion,
  TOAST_EXIT_MS,
  useDelayedUnmount,
  useScreenOverlayEntry,
} from './escape-stack'
export { PANEL_AUTOFOCUS_ATTR, useFocusTrap, usePanelInitialFocus } from './focus'
export {
  formatHotkey,
  hotkeyLabelParams,
  modLabel,
  type Platform,
  uiPlatform,
} from './hotkey-labels'
export * from './list-cap'
export { ModalShell, type ModalShellProps } from './modal-shell'
export { PointMenu } from './point-menu'
export { Popover, type PopoverProps } from './popover'
export * from './popover-position'
export * from './recipes'
export * from './resize'
export { Select, type SelectOption, type SelectProps } from './select'
export { isTypeAheadKey, moveActiveIndex, typeAheadMatch } from './select-keys'
export * from './texts'
export {
  Tip,
  type TipProps,
  Tooltip,
  TooltipContent,
  TooltipProvider,
  TooltipTrigger,
} from './tip'
export * from './toasts'
