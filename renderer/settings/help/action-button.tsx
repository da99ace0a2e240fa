import type { MessageKey } from '../../../shared/messages'
import { Button, type ButtonProps, cn, useT } from '../../ui'

interface ActionButtonProps extends Omit<ButtonProps, 'size' | 'children' | 'className'> {
  label: MessageKey
  // What else it can say: it is wide enough for all of it from the beginning.
  otherLabels?: readonly MessageKey[]
}

export function ActionButton({
  label,
  otherLabels = [],
  variant = 'outline',
  ...props
}: ActionButtonProps) {
  const t = useT()
  const labels = new Set([label, ...otherLabels])
  return (
    <Button variant={variant} size="sm" className="shrink-0 px-3 text-chrome-sm" {...props}>
      <span className="grid">
        {[...labels].map(each => (
          <span
            key={each}
            aria-hidden={each !== label}
            className={cn('col-start-1 row-start-1', each !== label && 'invisible')}
          >
            {t(each)}
          </span>
        ))}
      </span>
    </Button>
  )
}
