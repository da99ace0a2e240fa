import { setTimeout as sleep } from 'node:timers/promises'

const GRANT_MS = 60 * 60 * 1000

// The addresses of pictures that the user really pasted: only these are fetched
// from elsewhere. Each is good for any number of fetches until it ends.
export class PasteGrants {
  private readonly endsAt = new Map<string, number>()

  constructor(private readonly uptime: () => number) {}

  grant(urls: readonly string[]): void {
    const time = this.uptime()
    for (const [url, end] of this.endsAt) if (end < time) this.endsAt.delete(url)
    for (const url of urls) {
      const parsed = parsedHref(url)
      if (parsed) this.endsAt.set(parsed, time + GRANT_MS)
    }
  }

  isGranted(url: string): boolean {
    const parsed = parsedHref(url)
    return parsed !== null && (this.endsAt.get(parsed) ?? Number.NEGATIVE_INFINITY) >= this.uptime()
  }

  // A page can ask for a picture before its grant is here: they take different roads.
  async isGrantedSoon(url: string): Promise<boolean> {
    for (let wait = 0; wait < 20 && !this.isGranted(url); wait++) await sleep(50)
    return this.isGranted(url)
  }
}

// Page and bridge decode attributes each in their own way; parsed they agree.
function parsedHref(url: string): string | null {
  if (!URL.canParse(url)) return null
  const { protocol, href } = new URL(url)
  return protocol === 'http:' || protocol === 'https:' ? href : null
}
