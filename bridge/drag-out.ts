// A file of the disk on its way out of the window. No script can name such a file, so the
// host puts it into a field of this world (host/window/drag-out.ts), while the button is
// down and before the drag begins.
export function carryDraggedFile(): void {
  let field: HTMLInputElement | null = null
  let isDragged = false
  let settle: (hasBegun: boolean) => void = () => {}
  let hasBegun = Promise.resolve(false)
  Object.assign(globalThis, {
    zelkoraDragField: () => field,
    zelkoraDragHasBegun: () => hasBegun,
  })

  // Before any handler of the page.
  window.addEventListener(
    'pointerdown',
    ({ ctrlKey }) => {
      // Only such a press takes a file out. One that comes late must not join another drag.
      field = ctrlKey ? Object.assign(document.createElement('input'), { type: 'file' }) : null
      settle(false)
      hasBegun = new Promise(resolve => {
        settle = resolve
      })
    },
    true,
  )
  window.addEventListener('pointerup', () => settle(false), true)
  window.addEventListener(
    'dragstart',
    ({ dataTransfer, isTrusted }) => {
      const file = field?.files?.[0]
      isDragged = isTrusted && dataTransfer !== null && file !== undefined
      if (isDragged && dataTransfer && file) {
        dataTransfer.clearData()
        dataTransfer.items.add(file)
        dataTransfer.effectAllowed = 'copy'
      }
      settle(isDragged)
    },
    true,
  )
  window.addEventListener('dragend', () => {
    isDragged = false
  })
  // The page takes files from elsewhere, not its own.
  for (const name of ['dragenter', 'dragover', 'drop'] as const) {
    window.addEventListener(
      name,
      event => {
        if (!isDragged) return
        event.preventDefault()
        event.stopImmediatePropagation()
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
      },
      true,
    )
  }
}
