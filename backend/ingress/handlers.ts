/*
 * Answers the app's own calls about the capture channel. Each but the status query first calls
 * requireOpen, so that nothing is read or written while the store is locked; the status can be
 * asked for at any time. Token, grants and log are changed straight in the store, while the
 * configuration goes through the channel, which has to listen anew.
 */
import type { ingressChannels } from '../../shared/channels/ingress'
import { mergeChanges } from '../../shared/merging/merge-changes'
import type { Basis, HandlersOf } from '../basis'
import { hasProject } from '../projects/store'
import type { CaptureChannel } from './capture-channel'
import { refusal } from './capture-channel'
import { grantedProjects, issueToken, readCredential, revokeToken, setGrants } from './credential'

export const ingressHandlers: HandlersOf<
  typeof ingressChannels,
  Basis & { captureChannel: CaptureChannel }
> = {
  'ingress:status': (_payload, { captureChannel }) => captureChannel.status(),

  'ingress:config-set': async ({ beganExtensionIds: began, ...patch }, context) => {
    const { captureChannel, settings } = context
    captureChannel.requireOpen()
    const { allowedExtensionIds: mine } = patch
    const stored = settings.onDevice().api.allowedExtensionIds
    // askFor may have added an extension since the page got its list. With the list it began from,
    // the three are merged; without it, mine replaces what is stored.
    const isMerged = mine && began
    await captureChannel.configure({
      ...patch,
      ...(isMerged && { allowedExtensionIds: mergeChanges({ began, mine, stored }) }),
    })
    return captureChannel.status()
  },

  'ingress:issue-token': (_payload, { captureChannel, store }) => {
    captureChannel.requireOpen()
    return { token: issueToken(store) }
  },

  'ingress:revoke-token': (_payload, { captureChannel, store }) => {
    captureChannel.requireOpen()
    revokeToken(store)
  },

  'ingress:grants-set': ({ credentialEpoch, projectIds, began }, context) => {
    const { captureChannel, store } = context
    captureChannel.requireOpen()
    const credential = readCredential(store)
    if (!credential) throw refusal('no_credential')
    // The projects were picked for an earlier token and must not pass to the new one.
    if (credential.epoch !== credentialEpoch) throw refusal('stale_credential')
    // One unknown id refuses the whole list before anything is written.
    if (!projectIds.every(id => hasProject(store, id))) throw refusal('unknown_project')
    const stored = grantedProjects(store).map(({ id }) => id)
    const granted = began ? mergeChanges({ began, mine: projectIds, stored }) : projectIds
    setGrants(store, credentialEpoch, granted)
  },

  'ingress:audit-list': ({ limit }, { captureChannel, store }) => {
    captureChannel.requireOpen()
    return captureChannel.log.list(store, limit)
  },

  'ingress:audit-clear': (_payload, { captureChannel, store }) => {
    captureChannel.requireOpen()
    captureChannel.log.clear(store)
  },
}
