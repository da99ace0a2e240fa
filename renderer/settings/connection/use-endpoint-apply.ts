import { useRef, useState } from 'react'
import type { SetEndpointAnswer } from '../../../shared/channels/llm'
import { invoke } from '../../ui'
import { saveNow } from '../draft'
import { forgetConnectionCheck } from './connection-check'

export type EndpointStatus = 'applied' | Extract<SetEndpointAnswer, { ok: false }>['reason']

export interface EndpointApply {
  // Null: nothing to tell.
  status: EndpointStatus | null
  apply(address: string): Promise<void>
  reset(): void
}

// An address counts once the backend took it, which may ask the user first.
export function useEndpointApply(field: 'endpoint' | 'proxyEndpoint'): EndpointApply {
  const [status, setStatus] = useState<EndpointStatus | null>(null)
  const newest = useRef(0)
  return {
    status,
    async apply(address) {
      newest.current += 1
      const own = newest.current
      const answer = await setEndpoint(field, address.trim())
      // What it told was about another server.
      if (answer.ok) forgetConnectionCheck()
      if (own === newest.current) setStatus(answer.ok ? 'applied' : answer.reason)
    },
    reset() {
      newest.current += 1
      setStatus(null)
    },
  }
}

async function setEndpoint(
  field: 'endpoint' | 'proxyEndpoint',
  address: string,
): Promise<SetEndpointAnswer> {
  // A key that was just typed belongs to the present server.
  await saveNow().catch(() => {})
  return invoke('llm:set-endpoint', { field, value: address || null }).catch(() => ({
    ok: false,
    reason: 'error',
  }))
}
