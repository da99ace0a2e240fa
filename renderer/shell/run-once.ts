import { localizeIpcError, translateCached, useToastStore } from '../ui'
import { createSingleFlight } from './single-flight'

const running = createSingleFlight()

// For the button of a question: a second click does nothing while the first one's work runs.
// The user is told of its failure.
export async function runOnce(key: string, work: () => Promise<void>): Promise<void> {
  if (!running.begin(key)) return
  try {
    await work()
  } catch (error) {
    const message = localizeIpcError(error, translateCached('calendar.deleteItemFailed'))
    useToastStore.getState().push(message, 'error')
  } finally {
    running.end(key)
  }
}
