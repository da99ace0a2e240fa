/*
 * Turns a waiting flag into one that becomes true after 400 ms of unbroken waiting and falls back
 * once the waiting ends.
 */
import { useEffect, useState } from 'react'

const LATE_AFTER_MS = 400

// What takes but a moment isn't announced.
export function useIsLate(isWaiting: boolean): boolean {
  const [isLate, setIsLate] = useState(false)
  useEffect(() => {
    if (!isWaiting) return
    const timer = setTimeout(() => setIsLate(true), LATE_AFTER_MS)
    return () => {
      clearTimeout(timer)
      setIsLate(false)
    }
  }, [isWaiting])
  return isLate
}
