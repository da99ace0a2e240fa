import type { Basis } from '../../basis'
import { readManifest } from '../log/manifest'
import { fleetIdOf } from '../roster/knowledge'
import { isShutOut } from '../roster/shut-out'
import type { SyncStorage } from './storage'

export function isMember({ store }: Pick<Basis, 'store'>): boolean {
  return store.get('SELECT 1 FROM sync_fleet') !== undefined && !isShutOut(store)
}

// The storage holds the fleet that this device belongs to.
export async function isHome(
  context: Pick<Basis, 'store'>,
  storage: SyncStorage,
): Promise<boolean> {
  if (!isMember(context)) return false
  // The store can be closed until the storage answers.
  const fleet = fleetIdOf(context.store)
  const manifest = await readManifest(storage)
  return manifest.kind === 'whole' && manifest.fleet === fleet
}
