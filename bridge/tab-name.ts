const KEY = 'zelkora:tab'
const LEFT = 'zelkora:tab-left'

// By which a tab of another browser is known again after it was loaded anew, also where the browser
// had put it to sleep or its page had crashed. A tab that is duplicated takes along what lies there,
// and gets a name of its own: its first page was neither left nor loaded anew.
export function nameTab(): string {
  const [navigation] = performance.getEntriesByType('navigation')
  const isAgain =
    sessionStorage.getItem(LEFT) !== null ||
    (navigation as PerformanceNavigationTiming | undefined)?.type === 'reload' ||
    // Chromium alone says so.
    ('wasDiscarded' in document && document.wasDiscarded === true)
  const name = (isAgain && sessionStorage.getItem(KEY)) || crypto.randomUUID()
  sessionStorage.setItem(KEY, name)
  window.addEventListener('pageshow', () => sessionStorage.removeItem(LEFT))
  window.addEventListener('pagehide', () => sessionStorage.setItem(LEFT, ''))
  return name
}
