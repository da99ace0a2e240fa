import { invoke, translateCached, useToastStore } from '../../ui'

// Pages were once written to files as well. Tells once how many no longer are.
export async function takeMirrorRemovalNotice(): Promise<void> {
  try {
    const notice = await invoke('files:takeMirrorRemovalNotice')
    if (!notice) return
    const message = translateCached('mirrorRemoval.unboundNotice', { count: notice.unbound })
    useToastStore.getState().push(message, 'info', { durationMs: 15_000 })
  } catch (error) {
    console.error('Не удалось получить уведомление о снятии авто-зеркала:', error)
  }
}
