/*
 * Draws a status text and under it a thin bar that fills as the work goes on.
 */
import type { ReactNode } from 'react'

interface ProgressBarProps {
  progress: { scanned: number; total: number }
  children: ReactNode
}

export function ProgressBar({ progress: { scanned, total }, children }: ProgressBarProps) {
  // 45 of 120 gives 38. A total of 0 gives 0 instead of dividing by it.
  const percent = total > 0 ? Math.min(100, Math.round((scanned / total) * 100)) : 0
  return (
    <div role="status" className="text-muted tabular-nums">
      {children}
      <div className="mt-1.5 h-[3px] overflow-hidden rounded-full bg-hover">
        <div className="h-full bg-accent" style={{ width: `${percent}%` }} />
      </div>
    </div>
  )
}
