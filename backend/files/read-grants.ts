import { statSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import { UserError } from '../errors'
import { randomId } from '../ids'
import type { StoreFollower } from '../store/follower'

const GRANT_MS = 24 * 60 * 60 * 1000

// A page names a file of the disk only by a token that stands for a path the user
// dropped or picked. Each token is good once, and for a day.
export class ReadGrants implements StoreFollower {
  private readonly grants = new Map<string, { path: string; endsAt: number }>()

  constructor(private readonly uptime: () => number) {}

  grant(path: string): string {
    const exists = isAbsolute(path) && statSync(path, { throwIfNoEntry: false }) !== undefined
    if (!exists) throw new UserError('refusal.noSuchFile')
    const time = this.uptime()
    // Pages don't give back what they never used.
    for (const [token, { endsAt }] of this.grants) if (endsAt < time) this.grants.delete(token)
    const token = randomId(32)
    this.grants.set(token, { path, endsAt: time + GRANT_MS })
    return token
  }

  take(token: string): string | null {
    const grant = this.grants.get(token)
    this.grants.delete(token)
    return grant && grant.endsAt >= this.uptime() ? grant.path : null
  }

  storeLocked(): void {
    this.grants.clear()
  }

  revoke(tokens: readonly string[]): void {
    for (const token of tokens) this.grants.delete(token)
  }
}
