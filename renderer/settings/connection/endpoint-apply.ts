import { create } from 'zustand'
import type { SetEndpointAnswer } from '../../../shared/channels/llm'
import { invoke } from '../../ui'
import { draftOf, saveNow, useDraft } from '../draft'
import { forgetConnectionCheck } from './connection-check'

export type EndpointField = 'endpoint' | 'proxyEndpoint'
// Typed: it stands in the dialog alone so far.
export type ApplyStatus = 'typed' | 'applied' | (SetEndpointAnswer & { ok: false })['reason']

// The addresses aren't saved with the other settings: where the key goes is asked for outside of
// the page. Kept while another tab shows.
export const useEndpointStatus = create<Record<EndpointField, ApplyStatus | null>>(() => ({
  endpoint: null,
  proxyEndpoint: null,
}))

const newest = { endpoint: 0, proxyEndpoint: 0 }

export function setEndpointStatus(field: EndpointField, status: ApplyStatus | null): void {
  newest[field] += 1
  useEndpointStatus.setState({ [field]: status })
}

// True: requests go there from now on.
export async function applyEndpoint(field: EndpointField, address: string): Promise<boolean> {
  setEndpointStatus(field, null)
  const own = newest[field]
  // A key that was typed just now is one for the present server.
  await saveNow().catch(() => {})
  const answer = await invoke('llm:set-endpoint', {
    field,
    value: address.trim() || null,
  }).catch((): SetEndpointAnswer => ({ ok: false, reason: 'error' }))
  // What it told was about the former server.
  if (answer.ok) forgetConnectionCheck()
  if (own === newest[field]) setEndpointStatus(field, answer.ok ? 'applied' : answer.reason)
  return answer.ok
}

// For whoever tries the connection or leaves the dialog: he means what he has typed.
export async function applyTypedEndpoints(): Promise<boolean> {
  for (const field of ['endpoint', 'proxyEndpoint'] as const) {
    if (useEndpointStatus.getState()[field] !== 'typed') continue
    const address = draftOf(useDraft.getState())?.llm[field] ?? ''
    if (!(await applyEndpoint(field, address))) return false
  }
  return true
}
