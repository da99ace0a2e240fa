export { bumpVersionEpoch } from './version-checkout'
