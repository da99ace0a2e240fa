export { useToastAreaRef, useToastInsetRef, useToastLayoutStore } from './layout-store'
export { ToastHost } from './toast-host'
export {
  type Toast,
  type ToastAction,
  type ToastLevel,
  type ToastOptions,
  type ToastVariant,
  useToastStore,
} from './toast-store'
