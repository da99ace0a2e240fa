/*
 * Asks the backend to try the model server, either for its list of models or for a full test, and
 * keeps the result in a store that outlives the tab. Both requests run through one function with
 * one counter, so a later request, or forgetting, makes an earlier answer void. A model from the
 * answer gets into the draft only if the model there is still the one that was asked about.
 */
import { create } from 'zustand'
import { pickDefaultModel } from '../../../shared/assistant/providers'
import type { LlmTestReply } from '../../../shared/channels/settings'
import { invoke, translateCached as t } from '../../ui'
import { changeSettings, draftOf, useDraft } from '../draft'
import { patchOf } from '../stored-fields'

interface ConnectionCheck {
  // What the server offers.
  models: readonly string[]
  isListing: boolean
  // How the last look at the server went.
  outcome: { text: string; isFailure?: boolean } | null
}

// Goes on while another tab shows.
export const useConnectionCheck = create<ConnectionCheck>(() => ({
  models: [],
  isListing: false,
  outcome: null,
}))

export function forgetConnectionCheck(): void {
  // Makes the answer to a request still under way come too late; otherwise it would fill the store
  // again.
  newest += 1
  useConnectionCheck.setState({ models: [], isListing: false, outcome: null })
}

// Takes a model that fits, when the chosen one isn't there.
export function listModels(): Promise<void> {
  useConnectionCheck.setState({ isListing: true, outcome: null })
  return check({ listOnly: true }, ({ endpoint = '', models = [] }, asked) => {
    const count = models.length
    const text = t(count > 0 ? 'settings.modelsFound' : 'settings.modelsNone', { count, endpoint })
    useConnectionCheck.setState({ models, outcome: { text } })
    // The draft is read anew here, since it may have changed while the server was asked.
    const llm = draftOf(useDraft.getState())?.llm
    const model = llm && pickDefaultModel(llm.model, models, llm.provider)
    if (model) chooseModel(model, asked)
  })
}

export function testConnection(): Promise<void> {
  useConnectionCheck.setState({ outcome: { text: t('settings.testing') } })
  return check({}, ({ endpoint, models = [], modelUsed }, asked) => {
    const parts = [
      t('settings.connectOk'),
      ...(endpoint ? [`URL: ${endpoint}`] : []),
      ...(modelUsed ? [t('settings.modelUsedPart', { model: modelUsed })] : []),
    ]
    useConnectionCheck.setState({ outcome: { text: parts.join(' · ') } })
    // A test may succeed without naming models; the list found earlier then stays.
    if (models.length === 0) return
    useConnectionCheck.setState({ models })
    if (modelUsed) chooseModel(modelUsed, asked)
  })
}

let newest = 0

// With what stands in the dialog, at the stored address. An answer that was overtaken is dropped.
async function check(
  options: { listOnly?: true },
  succeed: (reply: LlmTestReply & { ok: true }, askedModel?: string) => void,
): Promise<void> {
  const draft = useDraft.getState()
  const settings = draftOf(draft)
  const { llm } = settings ? patchOf({ llm: settings.llm }, draft.isKeyTyped) : {}
  if (!llm) return
  newest += 1
  // Taken before the wait. A test started while the list loads gets the higher number, so the
  // list's answer is dropped and the test's own answer ends the loading state.
  const own = newest
  const reply = await invoke('settings:test-llm', { llm, ...options }).catch(
    (error): LlmTestReply => ({ ok: false, error: error.message }),
  )
  if (own !== newest) return
  useConnectionCheck.setState({ isListing: false })
  // Hands on the model as it was when asked, for the comparison in chooseModel.
  if (reply.ok) succeed(reply, llm.model)
  else {
    const text = t('settings.errorPrefix') + reply.error
    useConnectionCheck.setState({ outcome: { text, isFailure: true } })
  }
}

// Unless the user has written another one since he asked.
function chooseModel(model: string, asked: string | undefined): void {
  if (draftOf(useDraft.getState())?.llm.model !== asked) return
  changeSettings(({ llm }) => ({ llm: { ...llm, model } }))
}
