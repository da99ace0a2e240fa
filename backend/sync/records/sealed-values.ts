import { createCipheriv, createDecipheriv, createHmac } from 'node:crypto'
import { fieldsWith } from '../../items/fields'
import type { LiveState, RecordState, Value } from '../merge'

// L4. What a page lock hides leaves the device encrypted once more, under the key of the locks.

const NONCE_BYTES = 12
const TAG_BYTES = 16

// Such a key, and the name that sealed values give it.
export interface LockKey {
  name: string
  key: Buffer
}

export interface SealedValue extends Record<string, Value> {
  sealed: string
  under: string
}

export function lockKey(key: Buffer): LockKey {
  return { key, name: createHmac('sha256', key).update('name').digest('hex').slice(0, 16) }
}

export function isSealed(value: Value | undefined): value is SealedValue {
  return (
    typeof value === 'object' &&
    value !== null &&
    !Array.isArray(value) &&
    typeof value.sealed === 'string' &&
    typeof value.under === 'string'
  )
}

// The same value gives the same text each time: else the devices would see changes in it.
export function sealValue({ key, name }: LockKey, place: string, value: Value): SealedValue {
  const content = Buffer.from(JSON.stringify(value))
  const nonce = createHmac('sha256', key)
    .update(JSON.stringify([place, content.length]))
    .update(content)
    .digest()
    .subarray(0, NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(Buffer.from(place))
  const parts = [nonce, cipher.update(content), cipher.final(), cipher.getAuthTag()]
  return { sealed: Buffer.concat(parts).toString('base64'), under: name }
}

// null: that isn't its key.
export function openValue({ key }: LockKey, place: string, { sealed }: SealedValue): Value {
  const bytes = Buffer.from(sealed, 'base64')
  try {
    const nonce = bytes.subarray(0, NONCE_BYTES)
    const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES })
    decipher.setAAD(Buffer.from(place)).setAuthTag(bytes.subarray(-TAG_BYTES))
    const content = [decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]
    return JSON.parse(Buffer.concat(content).toString())
  } catch {
    return null
  }
}

// The fields that a lock hides, and the text of a lost conflict.
const HIDDEN = [...fieldsWith({ isContent: true }), 'text']

// Each hidden value as `change` wants it; the same state when it wants none changed.
export function withHidden(
  state: RecordState,
  change: (value: Value, name: string, stamp: string) => Value,
): RecordState {
  const { live } = state
  if (!live) return state
  const fields: LiveState['fields'] = { ...live.fields }
  let isChanged = false
  for (const name of HIDDEN) {
    const field = fields[name]
    if (!field) continue
    const value = change(field.value, name, field.stamp)
    if (value !== field.value) isChanged = true
    fields[name] = { ...field, value }
  }
  const value = live.text && change(live.text.value, 'text', live.text.stamp)
  if (live.text && value !== live.text.value) isChanged = true
  return isChanged
    ? { ...state, live: { fields, text: live.text && { ...live.text, value } } }
    : state
}
