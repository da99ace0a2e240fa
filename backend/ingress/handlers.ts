import type { ingressChannels } from '../../shared/channels/ingress'
import type { Basis, HandlersOf } from '../basis'
import { hasProject } from '../projects/store'
import type { CaptureChannel } from './capture-channel'
import { refusal } from './capture-channel'
import { issueToken, readCredential, revokeToken, setGrants } from './credential'

export const ingressHandlers: HandlersOf<
  typeof ingressChannels,
  Basis & { captureChannel: CaptureChannel }
> = {
  'ingress:status': (_payload, { captureChannel }) => captureChannel.status(),

  'ingress:config-set': async (patch, { captureChannel }) => {
    captureChannel.requireOpen()
    await captureChannel.configure(patch)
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

  'ingress:grants-set': ({ credentialEpoch, projectIds }, { captureChannel, store }) => {
    captureChannel.requireOpen()
    const credential = readCredential(store)
    if (!credential) throw refusal('no_credential')
    if (credential.epoch !== credentialEpoch) throw refusal('stale_credential')
    if (!projectIds.every(id => hasProject(store, id))) throw refusal('unknown_project')
    setGrants(store, credentialEpoch, projectIds)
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
