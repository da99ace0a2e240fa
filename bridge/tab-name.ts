const KEY = 'zelkora:tab'

// By which a tab of another browser is known again after it was loaded anew. The name lies there only
// between the two pages: a tab that is duplicated would take it along.
export function nameTab(): string {
  const name = sessionStorage.getItem(KEY) ?? crypto.randomUUID()
  sessionStorage.removeItem(KEY)
  window.addEventListener('pagehide', () => sessionStorage.setItem(KEY, name))
  return name
}
