/*
 * Sets the path chip and the lint chip of one page side by side; memo skips parent redraws while
 * itemId is the same.
 */
import { memo } from 'react'
import { CodeLintChip } from './lint-chip'
import { NodePathChip } from './node-path-chip'

export const TextPageStatus = memo(function TextPageStatus({ itemId }: { itemId: string }) {
  return (
    <>
      <NodePathChip itemId={itemId} />
      <CodeLintChip itemId={itemId} />
    </>
  )
})
