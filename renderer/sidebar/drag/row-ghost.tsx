import type { LucideIcon } from 'lucide-react'
import { AtPointer, type DragGhostProps } from '../../dnd'
import { ICONS } from '../../items'
import { ProjectBullet } from '../../projects'
import { cn } from '../../ui'

const POINTER_ROOM_PX = 16
const SIGNS: Readonly<Record<string, LucideIcon | undefined>> = ICONS

// A dragged row. Only as wide as its name, or as far as the pointer, and never wider than half the
// row: a whole one would cover the line that shows where it goes.
export function RowGhost({ label, rowPreview, size, grabOffset, className }: DragGhostProps) {
  const maxWidth = size.width / 2
  // A row that was pressed further to the right is held there.
  const heldAtX = Math.min(grabOffset.x, maxWidth - POINTER_ROOM_PX)
  const Icon = rowPreview && SIGNS[rowPreview.icon]
  return (
    <AtPointer grabbedAt={{ ...grabOffset, x: heldAtX }}>
      <div
        style={{ height: size.height, maxWidth, minWidth: heldAtX + POINTER_ROOM_PX }}
        className={cn('flex items-center gap-2 rounded-sm px-2 text-chrome-xs', className)}
      >
        {Icon ? (
          <Icon aria-hidden size={12} className="shrink-0 opacity-70" />
        ) : (
          <ProjectBullet color={rowPreview?.color ?? null} />
        )}
        <span className="truncate">{label}</span>
      </div>
    </AtPointer>
  )
}
