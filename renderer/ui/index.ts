export { flashAnchorTarget, scrollToAnchorTarget } from './anchor-flash'
export { askWorker } from './ask-worker'
export { useAutosize } from './autosize'
export { cn } from './cn'
export {
  Button,
  type ButtonProps,
  Checkbox,
  Input,
  Kbd,
  Labelled,
  SectionLabel,
  SegmentedControl,
  Switch,
  Textarea,
} from './controls'
export { CustomColorSwatch } from './custom-color-swatch'
export { CutText, isCutOff } from './cut-text'
export { DRAG_CLASS, NO_DRAG_CLASS } from './drag-region'
export {
  endRestOfFocus,
  focusableIn,
  focusedText,
  focusHeir,
  followFocus,
  giveFocusBack,
  isFocusByKey,
  isFocusComingBack,
  isFocusLeaving,
  isFocusLeavingForGood,
  isFocusLost,
  isFocusReturning,
  isLedAwayFrom,
  isPassingByTab,
  notePassing,
  OWN_KEYS_ATTR,
  PANEL_AUTOFOCUS_ATTR,
  PART_ATTR,
  PART_START_ATTR,
  passFocusTo,
  reachedIn,
  rememberHeir,
  showFocusedWhole,
  takeFocusFrom,
  textBehind,
  useFieldFocus,
} from './focus'
export { keepFocusIn, useFocusTrap } from './focus-trap'
export { offerCopy, offerFormerName } from './former-name'
export { formatHotkey, modLabel, type Platform, uiPlatform } from './hotkey-labels'
export { DynamicIcon } from './icons/dynamic-icon'
export { IconPicker } from './icons/icon-picker'
export { isInSightAt } from './in-sight'
export { GOES_WHEN_LEFT_ATTR, InlineRename } from './inline-rename'
export { BOARD_COLUMN_RENDER_CAP, LIST_RENDER_CAP, ShowMoreRow, useListRenderCap } from './list-cap'
export { observeSize } from './observe-size'
export { ConfirmDialog } from './overlays/confirm-dialog'
export { type CodeSurfaceTools, registerCodeSurface } from './overlays/context-menu/code-surface'
export { EDITOR_MENU_ID, EditorContextMenuHost } from './overlays/context-menu/host'
export type { ContextMenuPoint } from './overlays/context-menu/model'
export {
  armContextSnapshot,
  type ContextMenuSnapshot,
  type ContextMenuSurface,
  isSecondaryPointerGesture,
  type PlainCaretTools,
  type PlainSelectionTools,
  type RichContextHit,
  registerContextMenuSurface,
  type SnapshotSelection,
  type SurfaceLiveState,
} from './overlays/context-menu/surfaces'
export {
  DOM_TIP_ATTR,
  DOM_TIP_DELAY_ATTR,
  installDomTips,
  type ResolvedTip,
  setDomTip,
} from './overlays/dom-tips'
export {
  countOpenModals,
  ESC_OWNER_ATTR,
  isAnyModalOpen,
  isAnyPopoverOpen,
  isInsideEscOwner,
  prefersReducedMotion,
  usePopoverEntry,
  useScreenOverlayEntry,
} from './overlays/escape-stack'
export { type ContextMenuEntry, collapseMenuSeparators, joinMenuGroups } from './overlays/menu-rows'
export { ModalShell } from './overlays/modal-shell'
export { PointMenu } from './overlays/point-menu'
export { closePopoversOf, cycleFocus, OwnerOfPopovers, Popover } from './overlays/popover'
export {
  type AnchorRect,
  clampPopoverInContainer,
  computePopoverPositionFromRect,
  FLOATING_POPOVER_ATTR,
  isInsideFloatingPopover,
  type PanelPosition,
  pointAnchorRect,
} from './overlays/popover-position'
export { Tip, TooltipProvider } from './overlays/tip'
export { useToastAreaRef, useToastInsetRef } from './overlays/toasts/layout-store'
export {
  isEditableTarget,
  isUndoKey,
  newestUndo,
  passUndo,
  undoBy,
} from './overlays/toasts/newest-undo'
export { TOAST_BAND_ATTR, ToastHost } from './overlays/toasts/toast-host'
export {
  holdToasts,
  holdUntilSeen,
  type ToastAction,
  UNTIL_READ_MS,
  useToastStore,
} from './overlays/toasts/toast-store'
export {
  DIALOG_BUTTON_CLASS,
  FLOATING_CLASS,
  ICON_LG,
  ICON_MD,
  ICON_SM,
  MENU_ACTIONS_CLASS,
  MENU_CHECK_SIZE,
  MENU_DANGER_CLASS,
  MENU_HINT_CLASS,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  MENU_SELECTED_CLASS,
  MenuSeparator,
  PAINTED_APART,
} from './recipes'
export { RENAME_MAX_LENGTH, renameErrorText, validateRename } from './rename-rules'
export { PANEL_WIDTH, ResizeHandle, useHorizontalResize } from './resize'
export { Select } from './select'
export { isTypeAheadKey, moveActiveIndex, typeAheadMatch } from './select-keys'
export { dropSecondEnter, onSingleClick, SECOND_KEY_MS } from './single-click'
export { beginAnew, isBegunAnew } from './texts/begin-anew'
export { askNoMore, invoke, isOwnWindow, on, pageBridge } from './texts/invoke'
export {
  LOCALE_OPTIONS,
  LocaleContext,
  LocaleProvider,
  readCachedLocale,
  subscribeLocale,
  useLocale,
  useLocaleTag,
} from './texts/locale'
export { isDisconnected, localizeIpcError, userError } from './texts/localize-error'
export { decimalText } from './texts/numbers'
export {
  applyBootTheme,
  applyCodeFont,
  type ResolvedTheme,
  THEME_OPTIONS,
  ThemeProvider,
  useTheme,
} from './texts/theme'
export { translateCached, useT } from './texts/translate'
export { TipButton } from './tip-button'
export { TbIconButton } from './topbar-button'
export { undoFieldsByWords } from './undo-by-words'
