import type { CDPSession } from 'puppeteer-core'
import type { DragOutcome } from '../../backend/ports'
import { WORLD } from './bridge-calls'

// Hands a file to the drag that may begin in the page (bridge/drag-out.ts).
export async function dragOut(page: CDPSession, path: string): Promise<DragOutcome> {
  const { frameTree } = await page.send('Page.getFrameTree')
  // The bridge's own, which is there already.
  const { executionContextId: contextId } = await page.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: WORLD,
  })
  const evaluate = (expression: string) =>
    page.send('Runtime.evaluate', { expression, contextId, awaitPromise: true })

  const { objectId } = (await evaluate('zelkoraDragField()')).result
  if (!objectId) return 'unable'
  await page.send('DOM.setFileInputFiles', { objectId, files: [path] })
  // The button can stay down for longer than an answer may take.
  const hasBegun = await evaluate('zelkoraDragHasBegun()').catch(() => null)
  return hasBegun?.result.value === true ? 'begun' : 'released'
}
