export type StrictText = { ok: true; text: string } | { ok: false; reason: 'binary' | 'not-utf8' }

// Text in any other encoding would come in as garbage, and be saved as such.
export function decodeTextFileStrict(bytes: Uint8Array): StrictText {
  if (bytes.includes(0)) return { ok: false, reason: 'binary' }
  try {
    // Takes away one mark of the byte order, where there is one.
    return { ok: true, text: new TextDecoder('utf-8', { fatal: true }).decode(bytes) }
  } catch {
    return { ok: false, reason: 'not-utf8' }
  }
}
