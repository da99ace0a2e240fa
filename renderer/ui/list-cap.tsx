import { useMemo, useState } from 'react'
import { cn } from './cn'
import { Button, type ButtonProps } from './controls'
import { useT } from './texts/translate'

// How many entries a long list draws before the first "show more".
export const LIST_RENDER_CAP = 200
export const BOARD_COLUMN_RENDER_CAP = 100

export interface CappedList<Item> {
  visible: readonly Item[]
  hiddenCount: number
  // How many one "show more" adds.
  nextChunk: number
}

export function capListForRender<Item>(
  items: readonly Item[],
  cap: number,
  extraShown: number,
): CappedList<Item> {
  const limit = cap + extraShown
  if (items.length <= limit) return { visible: items, hiddenCount: 0, nextChunk: 0 }
  const hiddenCount = items.length - limit
  return { visible: items.slice(0, limit), hiddenCount, nextChunk: Math.min(cap, hiddenCount) }
}

// Another identity (project, board column …) starts capped again. What was drawn for the sake of
// `atLeast` stays.
export function useListRenderCap<Item>(
  items: readonly Item[],
  cap: number,
  identityKey: string,
  atLeast = 0,
) {
  const [shown, setShown] = useState({ key: identityKey, extra: 0 })
  const isSame = shown.key === identityKey
  const asked = isSame ? shown.extra : 0
  const extra = Math.max(asked, Math.ceil(atLeast / cap - 1) * cap)
  if (!isSame || extra !== asked) setShown({ key: identityKey, extra })

  const capped = useMemo(() => capListForRender(items, cap, extra), [items, cap, extra])
  const showMore = () => setShown(now => ({ ...now, extra: now.extra + cap }))
  return { ...capped, showMore }
}

export function ShowMoreRow({ count, className, ...props }: ButtonProps & { count: number }) {
  const t = useT()
  return (
    <Button
      variant="text"
      className={cn(
        'min-h-control-sm justify-start font-text text-chrome-xs text-subtle hover:text-fg',
        className,
      )}
      {...props}
    >
      {t('listCap.showMore', { count })}
    </Button>
  )
}
