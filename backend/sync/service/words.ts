import type { MessageKey } from '../../../shared/translate'
import type { Refusal } from '../joining/invitations'

// Why nothing is exchanged, and what the user can do.
export const refusalKeys: Record<Refusal, MessageKey> = {
  'no folder': 'syncTrouble.noFolder',
  'no storage': 'syncTrouble.noStorage',
  'another fleet': 'syncTrouble.anotherFleet',
  'newer program': 'syncTrouble.newerProgram',
  emptied: 'syncTrouble.emptied',
  revoked: 'syncTrouble.revoked',
  'no key': 'syncTrouble.noKey',
  'no head': 'syncTrouble.noHead',
  'wrong key': 'syncTrouble.wrongKey',
}
