import { pageBridge } from './invoke'

// A window whose store is locked loads anew: so nothing of the store is left in it. The new page
// knows by this mark that the user didn't start it, and stands as the one before.

const MARK = 'zelkora:after-lock'

export const isAfterLock = readMark()

export function beginAnewLocked(): void {
  sessionStorage.setItem(MARK, '1')
  pageBridge()?.startAnew()
}

function readMark(): boolean {
  const isMarked = globalThis.sessionStorage?.getItem(MARK) === '1'
  if (isMarked) sessionStorage.removeItem(MARK)
  return isMarked
}
