import { create } from 'zustand'
import type { LlmSettings } from '../../../shared/settings/record'
import { invoke, translateCached } from '../../ui'
import { changeSettings, draftOf, useDraft } from '../draft'
import { patchOf } from '../stored-fields'
import { pickDefaultModel } from './endpoints'

// What a look at the service told. It outlives the tab, until the settings are opened again.
interface ConnectionCheck {
  models: readonly string[]
  isLoading: boolean
  result: { text: string; isError: boolean } | null
}

const NOTHING: ConnectionCheck = { models: [], isLoading: false, result: null }

export const useConnectionCheck = create<ConnectionCheck>(() => NOTHING)

export function forgetConnectionCheck(): void {
  useConnectionCheck.setState(NOTHING)
}

export async function loadModels(): Promise<void> {
  useConnectionCheck.setState({ isLoading: true, result: null })
  const reply = await check(true)
  useConnectionCheck.setState({ isLoading: false })
  if (!reply) return
  const { endpoint = '', models = [] } = reply
  useConnectionCheck.setState({ models })
  tell(
    models.length > 0
      ? translateCached('settings.modelsFound', { count: models.length, endpoint })
      : translateCached('settings.modelsNone', { endpoint }),
  )
  changeSettings(({ llm }) => {
    const model = pickDefaultModel(llm.model, models, llm.provider)
    return model && model !== llm.model ? { llm: { ...llm, model } } : {}
  })
}

export async function testConnection(): Promise<void> {
  tell(translateCached('settings.testing'))
  const reply = await check(false)
  if (!reply) return
  const { endpoint, modelUsed } = reply
  tell(
    [
      translateCached('settings.connectOk'),
      ...(endpoint ? [`URL: ${endpoint}`] : []),
      ...(modelUsed ? [translateCached('settings.modelUsedPart', { model: modelUsed })] : []),
    ].join(' · '),
  )
}

async function check(listOnly: boolean) {
  const llm = draftOf(useDraft.getState())?.llm
  if (!llm) return null
  try {
    const reply = await invoke('settings:test-llm', {
      llm: testedPart(llm),
      ...(listOnly && { listOnly }),
    })
    if (reply.ok) return reply
    tellError(reply.error)
  } catch (error) {
    tellError(error instanceof Error ? error.message : String(error))
  }
  return null
}

// Addresses are taken from what is stored.
function testedPart(llm: LlmSettings) {
  return patchOf({ llm }, true).llm ?? {}
}

function tell(text: string): void {
  useConnectionCheck.setState({ result: { text, isError: false } })
}

function tellError(message: string): void {
  const text = translateCached('settings.errorPrefix') + message
  useConnectionCheck.setState({ result: { text, isError: true } })
}
