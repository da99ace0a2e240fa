/*
 * Draws a button whose label can change without changing its width. All possible labels lie in the
 * same grid cell, which is as wide as the widest, and all but the current one are invisible and
 * hidden from assistive technology.
 */
import type { LucideIcon } from 'lucide-react'
import type { MessageKey } from '../../../shared/messages'
import { Button, type ButtonProps, cn, ICON_SM, useT } from '../../ui'

interface ActionButtonProps extends Omit<ButtonProps, 'size' | 'children' | 'className'> {
  label: MessageKey
  // What else it can say: it is wide enough for all of it from the beginning.
  otherLabels?: readonly MessageKey[]
  /**
   * Looked up by label, so an icon appears and goes with its text and its width is reserved too.
   */
  icons?: Partial<Record<MessageKey, LucideIcon>>
}

export function ActionButton({
  label,
  otherLabels = [],
  icons = {},
  variant = 'outline',
  ...props
}: ActionButtonProps) {
  const t = useT()
  // A set, because the current label may also be among the others, as with CopyButton. Twice the
  // same label would mean two equal React keys and two visible spans.
  const labels = new Set([label, ...otherLabels])
  return (
    <Button variant={variant} size="sm" className="shrink-0 px-3 text-chrome-sm" {...props}>
      <span className="grid">
        {[...labels].map(each => {
          const Icon = icons[each]
          return (
            <span
              key={each}
              aria-hidden={each !== label}
              className={cn(
                'col-start-1 row-start-1 flex items-center justify-center gap-1.5',
                each !== label && 'invisible',
              )}
            >
              {Icon && <Icon aria-hidden size={ICON_SM} />}
              {t(each)}
            </span>
          )
        })}
      </span>
    </Button>
  )
}
