import { useState } from 'react'
import { cn, Input } from '../ui'

interface NumberFieldProps {
  ariaLabel: string
  value: number
  min: number
  max: number
  // What counts while the field is empty; absent: the last number.
  emptyValue?: number
  className?: string
  // Says what counts for a number as it was typed, NaN for an emptied field. Absent: the nearest
  // that is allowed.
  resolve?(typed: number): number
  onChange(value: number): void
}

// A whole number within bounds. What is typed stands until the field is left, so that a number
// can be emptied and written anew.
export function NumberField(props: NumberFieldProps) {
  const { ariaLabel, value, min, max, emptyValue, className, resolve, onChange } = props
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      type="number"
      inputSize="xs"
      aria-label={ariaLabel}
      min={min}
      max={max}
      className={cn('tabular-nums', className)}
      value={typed ?? value}
      onChange={event => {
        setTyped(event.target.value)
        const number = event.target.valueAsNumber
        if (resolve) onChange(resolve(number))
        else if (Number.isFinite(number)) onChange(Math.min(max, Math.max(min, Math.round(number))))
        else if (emptyValue !== undefined) onChange(emptyValue)
      }}
      onBlur={() => setTyped(null)}
    />
  )
}
