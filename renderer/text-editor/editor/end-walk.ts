// After each letter the code editor asks everything around it, up to the window, whether it cuts
// off the text. What is marked here, and positioned absolutely, is the last that is asked.
export function endWalkAt(place: HTMLElement): void {
  Object.defineProperty(place, 'offsetParent', { value: null, configurable: true })
}
