/*
 * Gives an element the drag handlers that accept a tab of one mime type, and the hint to show
 * while it hovers. The caller spreads `zoneProps` and draws the hint by `isHovered`.
 */
import { type DragEvent, useState } from 'react'

// Takes a dragged tab, and nothing else that can be dragged. The id of a tab is the text of
// its drag.
export function useTabDropZone(mime: string, onDrop: (itemId: string) => void) {
  const [isHovered, setHovered] = useState(false)
  // Until the drop a browser reveals only the types of a drag, not its data, so the id is read in
  // onDrop.
  const carriesTab = (event: DragEvent) => event.dataTransfer.types.includes(mime)
  return {
    isHovered,
    zoneProps: {
      onDragEnter(event: DragEvent) {
        if (carriesTab(event)) setHovered(true)
      },
      onDragOver(event: DragEvent) {
        if (!carriesTab(event)) return
        // Without this the browser refuses the drop and onDrop never comes.
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
        setHovered(true)
      },
      onDragLeave(event: DragEvent) {
        const to = event.relatedTarget
        // Moving onto a child also fires a leave; it counts only when the pointer goes outside the
        // zone.
        if (!(to instanceof Node && event.currentTarget.contains(to))) setHovered(false)
      },
      onDrop(event: DragEvent) {
        if (!carriesTab(event)) return
        event.preventDefault()
        setHovered(false)
        const itemId = event.dataTransfer.getData(mime)
        if (itemId) onDrop(itemId)
      },
    },
  }
}

export function DropHint({ label }: { label: string }) {
  return (
    <div className="pointer-events-none absolute inset-2 flex items-center justify-center rounded-lg border-2 border-accent border-dashed bg-[color-mix(in_srgb,var(--color-accent)_15%,var(--color-editor-bg)_60%)] font-current text-accent text-chrome-md">
      {label}
    </div>
  )
}
