import { isValidElement, type ReactElement, type ReactNode } from 'react'

export interface TriggerProps {
  children?: ReactNode
  title?: string
  disabled?: boolean
  'aria-label'?: string
}

// The accessible name and the tooltip of a popover's button, from what it shows
// and what its panel is called.
export function describeTrigger(
  { children, title, disabled, 'aria-label': ownName }: TriggerProps,
  label: string,
  tip?: ReactNode,
): { name: string | undefined; tip: ReactNode } {
  const text = triggerText(children).trim()
  const compose = (base: string) => (text && !isCaption(text) ? `${base}: ${text}` : base)

  let name = ownName
  if (!ownName && disabled && !title) name = compose(label)
  else if (!ownName && !isCaption(text)) name = compose(title && title !== text ? title : label)

  const needsTip = tip || title || (!ownName && text !== label.trim())
  return { name, tip: needsTip ? (tip ?? title ?? label) : undefined }
}

function triggerText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(triggerText).join('')
  if (isValidElement(node)) return triggerText((node as ReactElement<TriggerProps>).props.children)
  return ''
}

// A count or a date in digits is a value, not a name.
function isCaption(text: string): boolean {
  return /\p{L}/u.test(text)
}
