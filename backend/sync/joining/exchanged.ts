import { createHash, type KeyObject, randomBytes } from 'node:crypto'
import { z } from 'zod'
import { agreedKey, lockBox, openBox } from '../log/boxes'
import { HeadNameSchema } from '../log/head'
import { plainFile } from '../log/plain-files'
import { FleetKeySchema } from '../roster/keys'
import { SignedSchema } from '../roster/statements'
import { type PublicKeys, PublicKeysSchema, privateKey, publicPart } from '../self'
import type { SyncStorage } from '../storages/storage'

// What a device that wants to join and the devices of the fleet write for each other (docs/sync.md:
// J1). Six digits of all of it are compared by a person.

const FOLDER = 'joins'

// In their order; `closed` when a person said no.
const STEPS = ['asked', 'answered', 'revealed', 'approved', 'closed'] as const
type Step = (typeof STEPS)[number]

// What there is of a request, with the length of each file.
export type Steps = Map<Step, number>

export const AskedSchema = z.object({ commitment: z.string() })

// `box` opens for every device of the fleet, so that each can take over.
export const AnswerSchema = z.object({ key: z.string(), box: z.base64() })
export type Answer = z.infer<typeof AnswerSchema>

const BehindAnswerSchema = z.object({ secret: z.base64(), time: z.number() })

const CommittedSchema = z.object({ keys: PublicKeysSchema, random: z.string() })
export type Committed = z.infer<typeof CommittedSchema>

// With the answer that the device took, since more than one may have come.
export const RevealedSchema = CommittedSchema.extend({ answer: AnswerSchema })
export type Revealed = z.infer<typeof RevealedSchema>

export const ApprovedSchema = z.object({ box: z.base64() })

const WelcomeSchema = z.object({
  statements: z.array(SignedSchema),
  keys: z.array(FleetKeySchema),
  // The heads that the fleet's devices are known to have written.
  read: z.record(z.string(), HeadNameSchema),
})
export type Welcome = z.infer<typeof WelcomeSchema>

// One request of one fleet.
export interface Request {
  fleet: string
  request: string
}

export function joinPath(request: string, step: Step): string {
  return `${FOLDER}/${request}.${step}`
}

export async function joinFiles(storage: SyncStorage): Promise<Map<string, Steps>> {
  const requests = new Map<string, Steps>()
  for (const { name, length } of await storage.list(FOLDER)) {
    const request = /^([0-9a-z]+)\.[a-z]+$/.exec(name)?.[1]
    const step = STEPS.find(step => name === `${request}.${step}`)
    if (!request || !step) continue
    requests.set(request, (requests.get(request) ?? new Map()).set(step, length))
  }
  return requests
}

// Again when it got lost or was cut on its way.
export async function ensureFile(
  storage: SyncStorage,
  request: string,
  step: Step,
  file: Uint8Array,
  there: Steps | undefined,
): Promise<void> {
  if (there?.get(step) !== file.length) await storage.write(joinPath(request, step), file)
}

export async function removeRequest(storage: SyncStorage, request: string): Promise<void> {
  for (const step of STEPS) await storage.remove(joinPath(request, step))
}

// Says nothing about what will be revealed, and lets nothing else be revealed.
export function commitmentTo({ fleet, request }: Request, { keys, random }: Committed): string {
  return hashOf(['commitment', fleet, request, keys.signing, keys.sealing, random]).toString('hex')
}

export function makeAnswer(
  request: Request,
  commitment: string,
  fleetKey: Uint8Array,
  time: number,
): Answer {
  const secret = randomBytes(32)
  const behind = Buffer.from(JSON.stringify({ secret: secret.toString('base64'), time }))
  return {
    key: publicPart(privateKey('x25519', secret)),
    box: lockBox(fleetKey, answerPurpose(request, commitment), behind).toString('base64'),
  }
}

// null: no device of the fleet made it for this request, or not under this key of the fleet.
export function behindAnswer(
  request: Request,
  commitment: string,
  fleetKey: Uint8Array,
  { key, box }: Answer,
): { key: KeyObject; time: number } | null {
  const purpose = answerPurpose(request, commitment)
  const content = openBox(fleetKey, purpose, Buffer.from(box, 'base64'))
  if (!content) return null
  const { secret, time } = BehindAnswerSchema.parse(JSON.parse(content.toString()))
  const own = privateKey('x25519', Buffer.from(secret, 'base64'))
  return publicPart(own) === key ? { key: own, time } : null
}

// Nobody in between can make both sides show the same one, but by luck: it takes what was only
// committed to when the answer came. The commitment itself would not do. Everybody knows it, and could
// try answers until one gives the code that he wants.
export function codeOf({ fleet, request }: Request, { answer, keys, random }: Revealed): string {
  const { sealing, signing } = keys
  const hash = hashOf(['code', fleet, request, signing, sealing, random, answer.key])
  return String(hash.readUIntBE(0, 6) % 1_000_000).padStart(6, '0')
}

export function welcomeFile(
  request: Request,
  key: KeyObject,
  { sealing }: PublicKeys,
  welcome: Welcome,
): Buffer {
  const content = Buffer.from(JSON.stringify(welcome))
  const box = lockBox(agreedKey(key, sealing), welcomePurpose(request), content)
  return plainFile('join', { box: box.toString('base64') })
}

// null: not from whoever gave the answer.
export function openWelcome(
  request: Request,
  key: KeyObject,
  answer: Answer,
  box: string,
): Welcome | null {
  try {
    const agreed = agreedKey(key, answer.key)
    const content = openBox(agreed, welcomePurpose(request), Buffer.from(box, 'base64'))
    return content && WelcomeSchema.parse(JSON.parse(content.toString()))
  } catch {
    return null
  }
}

function answerPurpose({ fleet, request }: Request, commitment: string): string {
  return JSON.stringify(['zelkora join', fleet, request, commitment])
}

function welcomePurpose({ fleet, request }: Request): string {
  return JSON.stringify(['zelkora welcome', fleet, request])
}

function hashOf(parts: string[]): Buffer {
  return createHash('sha256').update(JSON.stringify(parts)).digest()
}
