import { hydrateChatHistory, useChatStore } from '../assistant'
import { usePendingRevealStore } from '../items'
import { invoke, on } from '../ui'
import { onComing } from './coming-events'

// What must not be shown any longer once the store is locked or replaced, or once other
// answers are hidden. Both answer how to stop listening.

export function subscribeChatRevocation(): () => void {
  const withdraw = () => useChatStore.getState().revokeShownHistory()
  const readAgain = () => {
    withdraw()
    void hydrateChatHistory(invoke)
  }
  return all(
    on('chat:masking-changed', readAgain),
    on('storage:locked', withdraw),
    onComing('data:cleared', withdraw),
    onComing('data:restored', readAgain),
  )
}

// A text that was searched for before is not looked for in what stands there now.
export function subscribePendingRevealRevocation(): () => void {
  const drop = () => usePendingRevealStore.getState().clearQueryTarget()
  return all(
    on('storage:locked', drop),
    onComing('data:cleared', drop),
    onComing('data:restored', drop),
    on('chat:masking-changed', drop),
    on('items:changed', drop),
  )
}

export function all(...stops: (() => void)[]): () => void {
  return () => {
    for (const stop of stops) stop()
  }
}
