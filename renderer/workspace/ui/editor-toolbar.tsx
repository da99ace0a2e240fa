import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, ICON_MD, Tip } from '../../ui'
import { useCompactMode } from './use-compact-mode'

const COMPACT_BELOW_PX = 420

// The row above an editor: its own tools, then what acts on the page as a whole. Without
// either it isn't there.
export function EditorToolbar({ children, end }: { children?: ReactNode; end: ReactNode }) {
  const { ref, compact } = useCompactMode(COMPACT_BELOW_PX)
  if (!children && !end) return null
  return (
    <div
      ref={ref}
      role="toolbar"
      data-compact={compact || undefined}
      className="flex h-bar-toolbar shrink-0 items-center border-surface-border border-b bg-editor-bg px-3 text-chrome-xs"
    >
      {children}
      <div className="ml-auto flex items-center">{end}</div>
    </div>
  )
}

export interface ToolbarButtonProps {
  label: string
  icon: LucideIcon
  disabled?: boolean
  onClick(): void
}

export function ToolbarButton({ label, icon: Icon, disabled, onClick }: ToolbarButtonProps) {
  return (
    <Tip content={label} wrapDisabled={disabled ?? false}>
      <Button
        size="sm"
        aria-label={label}
        disabled={disabled}
        // The caret stays where it is.
        onMouseDown={event => event.preventDefault()}
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}

export function ToolbarRule() {
  return <span aria-hidden="true" className="mx-1 h-4 w-px shrink-0 bg-surface-border" />
}
