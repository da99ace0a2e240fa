/*
 * Draws a project's small round dot, hidden from screen readers; without a color the subtle
 * background shows.
 */
import { cn } from '../ui'

export function ProjectBullet({ color, className }: { color?: string | null; className?: string }) {
  return (
    <span
      aria-hidden="true"
      className={cn('inline-block size-[7px] shrink-0 rounded-full bg-subtle', className)}
      style={color ? { backgroundColor: color } : undefined}
    />
  )
}
