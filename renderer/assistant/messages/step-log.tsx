/*
 * Draws a button with the number of steps, which unfolds the list of their summaries and folds it
 * again.
 */
import { ChevronDown, ChevronRight, Search } from 'lucide-react'
import { useState } from 'react'
import type { AgentStep } from '../../../shared/channels/chat'
import { CutText, ICON_SM, useT } from '../../ui'

// What the model looked at before it answered.
export function StepLog({ steps }: { steps: readonly AgentStep[] }) {
  const t = useT()
  // Each log keeps its own state and starts closed.
  const [isOpen, setIsOpen] = useState(false)
  const Chevron = isOpen ? ChevronDown : ChevronRight
  // The list is built only while it is open, so a closed log costs no more than its button,
  // however many steps it has.
  return (
    <div className="text-chrome-xs text-subtle">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex items-center gap-1.5 hover:text-fg"
        onClick={() => setIsOpen(!isOpen)}
      >
        <Chevron aria-hidden size={ICON_SM} />
        {t('chat.stepsCount', { n: steps.length })}
      </button>
      {isOpen && (
        <ol className="mt-1 ml-1.5 flex flex-col gap-1 border-surface-border border-l pl-3">
          {steps.map((step, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the steps of an answer never change
            <li key={place} className="flex items-center gap-1.5">
              <Search aria-hidden size={12} />
              <CutText>{step.summary}</CutText>
            </li>
          ))}
        </ol>
      )}
    </div>
  )
}
