/*
 * Passes four kinds of backend events on to the actions of the extract store. Each handler hands
 * over the session id first, so that the store can tell which session the event concerns.
 */
import { on } from '../../ui'
import { useExtractStore } from './extract-store'

// What the backend tells of its own accord.
export function followExtraction(): () => void {
  const { profileProgress, profileReady, runProgress, closed } = useExtractStore.getState()
  const stops = [
    on('extract:profile-progress', ({ sessionId, scannedBytes, totalBytes }) =>
      profileProgress(sessionId, scannedBytes, totalBytes),
    ),
    on('extract:profile', ({ sessionId, profile }) => profileReady(sessionId, profile)),
    on('extract:run-progress', ({ sessionId, runId, scannedBytes, totalBytes, ...counts }) =>
      runProgress(sessionId, runId, { ...counts, scanned: scannedBytes, total: totalBytes }),
    ),
    on('extract:closed', ({ sessionId, reason, message }) => closed(sessionId, reason, message)),
  ]
  // Must be called when the following ends. A second followExtraction without it would feed the
  // store twice.
  return () => {
    for (const stop of stops) stop()
  }
}
