import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, cn, ICON_MD, PAINTED_APART, Tip } from '../../ui'
import { useCompactMode } from './use-compact-mode'

const COMPACT_BELOW_PX = 420

export interface EditorToolbarProps {
  children?: ReactNode
  // What acts on the page as a whole. Below the width it leaves out what can also be done
  // elsewhere.
  end: ReactNode
  compactBelowPx?: number
}

// The row above an editor: its own tools, then those of the page. Without either it isn't there.
export function EditorToolbar(props: EditorToolbarProps) {
  const { children, end, compactBelowPx = COMPACT_BELOW_PX } = props
  const { ref, compact } = useCompactMode(compactBelowPx)
  if (!children && !end) return null
  return (
    <div
      ref={ref}
      role="toolbar"
      data-compact={compact || undefined}
      className={cn(
        '@container flex min-h-bar-toolbar shrink-0 flex-wrap items-center border-surface-border border-b bg-editor-bg px-3 text-chrome-xs',
        PAINTED_APART,
      )}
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
  // For what can be on or off.
  pressed?: boolean
  onClick(): void
}

export function ToolbarButton(props: ToolbarButtonProps) {
  const { label, icon: Icon, disabled, pressed, onClick } = props
  return (
    <Tip content={label} wrapDisabled={disabled ?? false}>
      <Button
        size="sm"
        aria-label={label}
        aria-pressed={pressed}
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
