import { cn } from '../ui'

// The code that two screens show to be compared by eye: digit by digit.
export function SasCode({ className, children }: { className?: string; children: string }) {
  return (
    <p
      className={cn(
        // The space after the last sign would push it off the middle.
        'select-text pl-[0.2em] text-center font-code text-page-title tracking-[0.2em] tabular-nums',
        className,
      )}
    >
      {children}
    </p>
  )
}
