// A file or link dropped where nobody takes it would lead the window away from its
// page, and unsaved text with it. Runs after the page's own handlers.
export function refuseStrayDrops(): void {
  for (const name of ['dragover', 'drop'] as const) {
    window.addEventListener(name, event => {
      if (event.defaultPrevented || isTakenByBrowser(event)) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}

// Text goes into text fields, files into file fields.
function isTakenByBrowser({ target, dataTransfer }: DragEvent): boolean {
  if (!(target instanceof HTMLElement)) return false
  const isFileField = target instanceof HTMLInputElement && target.type === 'file'
  if (dataTransfer?.types.includes('Files')) return isFileField
  return target.isContentEditable || target.matches('input, textarea')
}
