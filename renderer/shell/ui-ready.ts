import { invoke, isBegunAnew, pageBridge } from '../ui'

let isReady = false

// Tells the backend, once, that the first real view stands on screen.
export function markUiReady(): void {
  if (isReady) return
  isReady = true
  const tell = () => {
    performance.mark('ui-ready')
    // Loaded anew, the window would come to the front by itself.
    if (pageBridge() && !isBegunAnew) invoke('app:ui-ready').catch(() => {})
  }
  // A hidden window draws no frames, and it is this call that shows it.
  if (document.hidden) tell()
  else requestAnimationFrame(() => requestAnimationFrame(tell))
}
