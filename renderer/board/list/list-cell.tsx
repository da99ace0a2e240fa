import type { ComponentProps } from 'react'
import { cn } from '../../ui'

// The columns of the list, for its head and each of its rows.
export function listGrid(hasProjects: boolean): string {
  return cn(
    'grid items-center gap-x-3',
    hasProjects
      ? 'grid-cols-[20px_minmax(8rem,2.4fr)_minmax(4rem,1.3fr)_minmax(8.5rem,1.2fr)_minmax(5rem,0.7fr)_minmax(4rem,1.4fr)_32px]'
      : 'grid-cols-[20px_minmax(8rem,3fr)_minmax(8.5rem,1.2fr)_minmax(5rem,0.7fr)_minmax(4rem,1.5fr)_32px]',
  )
}

// Of a row: to those who hear the list it belongs to the heading above it.
export function ListCell(props: ComponentProps<'span'>) {
  // biome-ignore lint/a11y/useSemanticElements: rows are dragged and open, which no table does
  // biome-ignore lint/a11y/useFocusableInteractive: its row takes the focus
  return <span role="gridcell" {...props} />
}

// For what isn't a task: it goes over the whole width.
export function WholeRow({
  className,
  children,
}: Pick<ComponentProps<'div'>, 'className' | 'children'>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: as above
    // biome-ignore lint/a11y/useFocusableInteractive: what is in it takes the focus
    <div role="row" className={className}>
      {/* biome-ignore lint/a11y/useSemanticElements: as above */}
      {/* biome-ignore lint/a11y/useFocusableInteractive: as above */}
      <div role="gridcell">{children}</div>
    </div>
  )
}
