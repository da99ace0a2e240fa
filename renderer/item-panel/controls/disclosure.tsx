/*
 * Shows a button with a label that opens and closes the content below it. The content is rendered
 * only while open, so state held inside it is gone after closing; the summary stands in the button
 * meanwhile.
 */
import { ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn, ICON_SM } from '../../ui'

interface DisclosureProps {
  label: ReactNode
  // Of what is inside, while it is closed.
  summary?: ReactNode
  defaultOpen?: boolean
  children: ReactNode
}

export function Disclosure({ label, summary, defaultOpen = false, children }: DisclosureProps) {
  // The default counts at mount alone; a later change of it neither opens nor closes anything.
  const [isOpen, setOpen] = useState(defaultOpen)
  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-control w-full items-center gap-1.5 rounded-sm text-chrome-xs text-muted hover:text-fg"
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight aria-hidden size={ICON_SM} className={cn(isOpen && 'rotate-90')} />
        <span className="truncate">{label}</span>
        {/* It gives way before a letter of the label does. */}
        {!isOpen && summary && <span className="shrink-9999 truncate text-subtle">{summary}</span>}
      </button>
      {isOpen && <div className="pl-5">{children}</div>}
    </div>
  )
}
