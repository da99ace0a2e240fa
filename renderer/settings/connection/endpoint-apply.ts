import { create } from 'zustand'
import { classifyLlmEndpoint, modelServer } from '../../../shared/assistant/providers'
import type { SetEndpointAnswer } from '../../../shared/channels/llm'
import type { LlmSettings } from '../../../shared/settings/record'
import { invoke, isOwnWindow } from '../../ui'
import { changeSettings, draftOf, readSettings, saveNow, useDraft } from '../draft'
import { forgetConnectionCheck } from './connection-check'

export type EndpointField = 'endpoint' | 'proxyEndpoint'
// Typed: it stands in the dialog alone so far.
export type ApplyStatus = 'typed' | 'applied' | (SetEndpointAnswer & { ok: false })['reason']

interface TypedEndpoint {
  status: ApplyStatus | null
  // What stands in the field in place of the stored address, until that is the same.
  address?: string
}

interface TypedServer extends Record<EndpointField, TypedEndpoint> {
  // Typed for the server that stands in the dialog, while requests still go to another one.
  apiKey?: string | undefined
}

// The addresses aren't saved with the other settings, so they are no part of the draft: where the
// key goes is asked for outside of the page. Kept while another tab shows.
export const useTypedEndpoints = create<TypedServer>(() => ({
  endpoint: { status: null },
  proxyEndpoint: { status: null },
}))

export function useShownEndpoint(field: EndpointField, stored: LlmSettings): string {
  return useTypedEndpoints(state => state[field].address) ?? stored[field] ?? ''
}

// That of the server whose address stands there.
export function useShownKey(stored: LlmSettings): string {
  const typed = useTypedEndpoints()
  return (isOtherServer(stored, typed) ? typed.apiKey : stored.apiKey) ?? ''
}

export function typeKey(apiKey: string): void {
  if (isOtherServerShown()) useTypedEndpoints.setState({ apiKey })
  else changeSettings(({ llm }) => ({ llm: { ...llm, apiKey } }))
}

function isOtherServerShown(): boolean {
  const stored = draftOf(useDraft.getState())?.llm
  return stored !== undefined && isOtherServer(stored, useTypedEndpoints.getState())
}

function isOtherServer(stored: LlmSettings, { endpoint, proxyEndpoint }: TypedServer): boolean {
  const shown = {
    ...stored,
    endpoint: endpoint.address ?? stored.endpoint,
    proxyEndpoint: proxyEndpoint.address ?? stored.proxyEndpoint,
  }
  return modelServer(shown) !== modelServer(stored)
}

const newest = { endpoint: 0, proxyEndpoint: 0 }

function show(field: EndpointField, typed: TypedEndpoint): void {
  newest[field] += 1
  useTypedEndpoints.setState({ [field]: typed })
}

export function typeEndpoint(field: EndpointField, address: string): void {
  show(field, { status: 'typed', address })
}

export function forgetTypedEndpoints(): void {
  forgetTypedKey()
  show('endpoint', { status: null })
  show('proxyEndpoint', { status: null })
}

export function forgetTypedKey(): void {
  useTypedEndpoints.setState({ apiKey: undefined })
}

// True: requests go there from now on.
export async function applyEndpoint(field: EndpointField, address: string): Promise<boolean> {
  show(field, { status: null, address })
  const own = newest[field]
  // It was for a server that was typed in between.
  if (!isOtherServerShown()) forgetTypedKey()
  // A key that was typed before the address is one for the present server.
  const answer = await saveNow()
    .then(() => invoke('llm:set-endpoint', { field, value: address.trim() || null }))
    .catch((): SetEndpointAnswer => ({ ok: false, reason: 'error' }))
  if (answer.ok) {
    // What it told was about the former server.
    forgetConnectionCheck()
    await readSettings().catch(() => {})
  }
  if (own === newest[field]) {
    show(field, answer.ok ? { status: 'applied' } : { status: answer.reason, address })
  }
  if (answer.ok) await storeTypedKey()
  return answer.ok
}

async function storeTypedKey(): Promise<void> {
  const { apiKey } = useTypedEndpoints.getState()
  // The other address may still stand there alone.
  if (apiKey === undefined || isOtherServerShown()) return
  forgetTypedKey()
  typeKey(apiKey)
  await saveNow().catch(() => {})
}

// For whoever tries the connection or leaves the dialog: he means what he has typed.
export async function applyTypedEndpoints({ withRefused = false } = {}): Promise<boolean> {
  for (const field of ['endpoint', 'proxyEndpoint'] as const) {
    const { status, address } = useTypedEndpoints.getState()[field]
    const isWaiting = status === 'typed' || (withRefused && status !== null)
    if (address === undefined || !isWaiting) continue
    if (!(await applyEndpoint(field, address))) return false
  }
  return true
}

// Whoever closes the program can't be asked whether an unknown server may have what he writes. A tab of
// another browser also saves while one looks up the rest of an address.
export async function applyKnownEndpoints(): Promise<void> {
  if (!isOwnWindow()) return
  for (const field of ['endpoint', 'proxyEndpoint'] as const) {
    const { status, address = '' } = useTypedEndpoints.getState()[field]
    const { kind } = classifyLlmEndpoint(address)
    if (status === 'typed' && (kind === 'loopback' || kind === 'known')) {
      await applyEndpoint(field, address)
    }
  }
}

// Over a lock the program's own window keeps what waits here, as it does with a half-filled form.
export function hasTypedEndpoints(): boolean {
  const { endpoint, proxyEndpoint } = useTypedEndpoints.getState()
  const isTyped = [endpoint, proxyEndpoint].some(({ status }) => status === 'typed')
  return isTyped && isOwnWindow()
}

// The proxy is another server: a key that was typed before is none for it.
export async function switchProxy(useProxy: boolean): Promise<void> {
  if (useTypedEndpoints.getState().apiKey !== undefined && !(await applyTypedEndpoints())) return
  forgetTypedKey()
  // What can't be stored the dialog tells itself.
  await saveNow().then(
    () => changeSettings(({ llm }) => ({ llm: { ...llm, useProxy } })),
    () => {},
  )
}
