import { Check } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import type { ButtonProps } from '../../ui'
import { ActionButton } from './action-button'

interface CopyButtonProps extends Pick<ButtonProps, 'variant' | 'disabled'> {
  text: string
  label: MessageKey
  onCopied?(): void
}

const SHOWN_MS = 1500

// Copies a text and says for a moment whether it could.
export function CopyButton({
  text,
  label,
  onCopied,
  variant = 'outline',
  disabled,
}: CopyButtonProps) {
  // A new object for each press, so that each is shown for its whole time.
  const [outcome, setOutcome] = useState<{ label: MessageKey } | null>(null)
  useEffect(() => {
    if (!outcome) return
    const timer = setTimeout(() => setOutcome(null), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [outcome])

  async function copy() {
    try {
      await navigator.clipboard.writeText(text)
      setOutcome({ label: 'help.copied' })
      onCopied?.()
    } catch {
      setOutcome({ label: 'help.copyFailed' })
    }
  }

  return (
    <ActionButton
      variant={variant}
      disabled={disabled}
      label={outcome?.label ?? label}
      otherLabels={[label, 'help.copied', 'help.copyFailed']}
      icons={{ 'help.copied': Check }}
      onClick={() => void copy()}
    />
  )
}
