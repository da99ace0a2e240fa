import { pageBridge } from './invoke'

// A window whose store is locked, cleared or replaced loads anew: so nothing of that store is left in
// it. The new page knows by this mark that the user didn't start it, and stands as the one before.

const MARK = 'zelkora:begun-anew'

export const isBegunAnew = readMark()

export function beginAnew(): void {
  sessionStorage.setItem(MARK, '1')
  pageBridge()?.startAnew()
}

function readMark(): boolean {
  const isMarked = globalThis.sessionStorage?.getItem(MARK) === '1'
  if (isMarked) sessionStorage.removeItem(MARK)
  return isMarked
}
