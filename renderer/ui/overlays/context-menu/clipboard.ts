// The menu can't run the page's paste command. It reads the clipboard itself,
// has the backend approve exactly what it read by its fingerprint, and hands
// that content to the surface.

export interface ClipboardReps {
  html: string | null
  text: string | null
  // Size in pixels.
  image: { width: number; height: number } | null
}

export interface ClipboardSnapshot {
  reps: ClipboardReps
  // PNG.
  imageBlob: Blob | null
}

// "dom-event": the surface's ordinary paste handling takes it from there.
// "exec-insert": a plain field, which takes text only.
export interface PasteAdapter {
  kind: 'dom-event' | 'exec-insert'
  target(): HTMLElement | null
}

// Rejects when the clipboard can't be read or its image can't be decoded.
export async function readClipboardSnapshot(): Promise<ClipboardSnapshot> {
  const clipboard: WholeClipboard = navigator.clipboard
  const items = await clipboard.read({ unsanitized: ['text/html'] })
  const first = async (type: string) =>
    (await items.find(item => item.types.includes(type))?.getType(type)) ?? null
  const html = await first('text/html')
  const text = await first('text/plain')
  const imageBlob = await first('image/png')
  return {
    reps: {
      html: html && (await html.text()),
      text: text && (await text.text()),
      image: imageBlob && (await sizeOf(imageBlob)),
    },
    imageBlob,
  }
}

// As the keys paste it. Browsers else leave out the style sheet, and with it what spreadsheets and
// word processors tell there alone. The library's types don't know that yet.
interface WholeClipboard {
  read(options: { unsanitized: string[] }): Promise<ClipboardItems>
}

export async function readClipboardText(): Promise<string> {
  return navigator.clipboard.readText()
}

export async function clipboardSnapshotHash(reps: ClipboardReps): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', buildClipboardFingerprintBytes(reps))
  return fingerprintDigestToHex(new Uint8Array(digest))
}

// Both ends of the approval must come to the same bytes, so their form is fixed:
// html, text and image, each "-:" when absent, else its length in bytes, ":" and
// the bytes.
export function buildClipboardFingerprintBytes({ html, text, image }: ClipboardReps) {
  const size = image && `image:${image.width}x${image.height}`
  const fields = [html, text, size].map(value => {
    if (value === null) return MISSING_MARKER
    const normalized = value.replace(/\r\n?/g, '\n')
    return `${new TextEncoder().encode(normalized).length}:${normalized}`
  })
  return new TextEncoder().encode(fields.join(''))
}

function buildDataTransfer({ reps, imageBlob }: ClipboardSnapshot): DataTransfer {
  const transfer = new DataTransfer()
  if (reps.html !== null) transfer.setData('text/html', reps.html)
  if (reps.text !== null) transfer.setData('text/plain', reps.text)
  // Programs put a picture of a copied table beside its text: the text is meant.
  if (imageBlob && reps.html === null && reps.text === null) {
    transfer.items.add(new File([imageBlob], 'image.png', { type: 'image/png' }))
  }
  return transfer
}

// Both answer whether the content was handed over.
export function dispatchPasteToSurface(
  adapter: PasteAdapter,
  snapshot: ClipboardSnapshot,
): boolean {
  const target = adapter.target()
  if (!target) return false
  if (adapter.kind === 'dom-event') return dispatchPaste(target, buildDataTransfer(snapshot))
  return snapshot.reps.text !== null && insertText(target, snapshot.reps.text)
}

export function dispatchPlainTextPaste(adapter: PasteAdapter, text: string): boolean {
  const target = adapter.target()
  if (!target) return false
  if (adapter.kind === 'exec-insert') return insertText(target, text)
  const transfer = new DataTransfer()
  transfer.setData('text/plain', text)
  return dispatchPaste(target, transfer)
}

const MISSING_MARKER = '-:'

function fingerprintDigestToHex(digest: Uint8Array): string {
  return Array.from(digest, byte => byte.toString(16).padStart(2, '0')).join('')
}

async function sizeOf(image: Blob): Promise<{ width: number; height: number }> {
  const bitmap = await createImageBitmap(image)
  const { width, height } = bitmap
  bitmap.close()
  return { width, height }
}

function dispatchPaste(target: HTMLElement, clipboardData: DataTransfer): boolean {
  target.dispatchEvent(
    new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }),
  )
  return true
}

// Reading and approving take time. If the user has moved on meanwhile, the text
// must not land in whatever field has the focus now.
function insertText(target: HTMLElement, text: string): boolean {
  return document.activeElement === target && document.execCommand('insertText', false, text)
}
