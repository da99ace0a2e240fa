import { attachmentPath } from '../shared/attachments/path'

// The host catches such addresses for pictures, but `fetch` refuses an unknown
// scheme before anybody could.
export function fetchAttachments(): void {
  const fetchAnything = window.fetch
  window.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input)
    const path = attachmentPath(address)
    return path ? fetchAnything.call(window, path, init) : fetchAnything.call(window, input, init)
  }
}
