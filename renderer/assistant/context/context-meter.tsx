/*
 * Tells how full the context of the last answer was, from the figures that the turn store keeps
 * for each conversation. It stays silent until items were cut or the fill is high enough; cut
 * items take precedence over the percentage.
 */
import type { ChatContextFill } from '../../../shared/assistant/schemas'
import { localeTag } from '../../../shared/translate'
import { useLocaleTag, useT } from '../../ui'
import { useTurnStore } from '../turn-store'

const VISIBLE_RATIO = 0.8

// Says when what the last answer was given came near to what fits.
export function ContextMeter({ chatKey }: { chatKey: string }) {
  const t = useT()
  const tag = localeTag(useLocaleTag())
  const fill = useTurnStore(state => state.contextFill[chatKey])
  if (!fill || !isWorthTelling(fill)) return null

  const number = (count: number) => count.toLocaleString(tag)
  const { completionTokens, promptTokens, totalItems, truncatedItems } = fill
  const used = number(fill.contextTokens)
  // A count that is undefined yields false and is filtered out; a count of 0 is still shown.
  const usage = [
    promptTokens !== undefined && t('chat.contextUsagePrompt', { n: number(promptTokens) }),
    completionTokens !== undefined &&
      t('chat.contextUsageCompletion', { n: number(completionTokens) }),
  ].filter(part => part !== false)
  return (
    <p className="mb-2 text-chrome-xs text-subtle">
      {truncatedItems > 0 ? (
        <span className="text-warning">
          {t('chat.contextTruncated', { n: number(truncatedItems), total: number(totalItems) })}
        </span>
      ) : fill.budgetApplied ? (
        t('chat.contextFillPercent', {
          percent: percentOf(fill),
          used,
          budget: number(fill.budgetTokens),
        })
      ) : (
        t('chat.contextFillPlain', { used })
      )}
      <span className="block">{usage.join(' · ')}</span>
    </p>
  )
}

/**
 * With a budget of 8000, 6400 tokens are told (8000 * 0.8) and 6399 are not. Truncated items are
 * told at any fill.
 */
function isWorthTelling({ budgetTokens, contextTokens, truncatedItems }: ChatContextFill): boolean {
  return truncatedItems > 0 || contextTokens >= budgetTokens * VISIBLE_RATIO
}

/**
 * Rounded to whole percent: 6450 of 8000 gives 81.
 */
function percentOf({ budgetTokens, contextTokens }: ChatContextFill): number {
  return Math.round((contextTokens / budgetTokens) * 100)
}
