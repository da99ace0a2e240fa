// Stored texts name a picture by `zelkora-attachment://<item id>/<hash>.<ext>`. No
// browser loads that scheme: this is the path on the local server that gives the same
// bytes, null for any other address.
export function attachmentPath(address: string): string | null {
  const [, item, file] = /^zelkora-attachment:\/\/([^/?#]+)\/([^/?#]+)/i.exec(address) ?? []
  if (!item || !file || isStep(item) || isStep(file)) return null
  return `/attachments/${item}/${file}`
}

// "." and "..", also percent-encoded, would lead to another path.
function isStep(segment: string): boolean {
  return /^(?:\.|%2e){1,2}$/i.test(segment)
}
