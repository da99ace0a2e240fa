import { create } from 'zustand'
import type { MessageKey } from '../../../shared/messages'
import { createDebouncedSettingsWriter, registerPendingSettingsFlush } from '../../shell'
import { translateCached as t, useToastStore } from '../../ui'

const SAVE_DELAY_MS = 500

interface KeptPartOptions<Value> {
  // Names it for the exit, which waits for it.
  name: string
  // `began`: what was stored when the user changed it.
  write(value: Value, began: Value): Promise<unknown>
  failure: MessageKey
}

// A part of the assistant's configuration that the user edits in place. It is stored soon after,
// whatever becomes of the dialog. One that couldn't be read is never written: that would replace
// what stands there.
export function createKeptPart<Value>({ name, write, failure }: KeptPartOptions<Value>) {
  // Undefined while it is being read, null when that failed.
  const store = create<{ value: Value | null | undefined }>(() => ({ value: undefined }))
  const writer = createDebouncedSettingsWriter(SAVE_DELAY_MS)
  let isStored = true
  let began: Value | null = null

  async function save(): Promise<void> {
    const { value } = store.getState()
    if (isStored || began === null || value === null || value === undefined) return
    const isNewest = () => store.getState().value === value
    try {
      await write(value, began)
      began = value
      isStored = isNewest()
    } catch (error) {
      // Edits made since then go with the next try, which tells of its own failure.
      if (isNewest()) useToastStore.getState().push(t(failure), 'error')
      throw error
    }
  }
  const flush = () => writer.write(save)
  registerPendingSettingsFlush(name, flush)

  return {
    useValue: () => store(state => state.value),
    // What isn't stored yet stands.
    async load(read: () => Promise<Value | null>): Promise<void> {
      if (isStored) store.setState({ value: undefined })
      const value = await read().catch(error => {
        console.error(`${name}:`, error)
        return null
      })
      if (!isStored) return
      began = value
      store.setState({ value })
    },
    edit(change: (now: Value) => Value): void {
      const { value } = store.getState()
      if (value === null || value === undefined) return
      store.setState({ value: change(value) })
      isStored = false
      writer.arm(save)
    },
    // For a field that is left, and for what one press changes.
    saveSoon: () => void flush().catch(() => {}),
  }
}
