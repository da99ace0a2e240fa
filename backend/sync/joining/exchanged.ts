import { createHash, hkdfSync, type KeyObject } from 'node:crypto'
import { z } from 'zod'
import { agreedKey, lockBox, openBox } from '../boxes'
import { HeadNameSchema } from '../head'
import { plainFile } from '../plain-files'
import { FleetKeySchema } from '../roster/keys'
import { SignedSchema } from '../roster/statements'
import { type PublicKeys, PublicKeysSchema, privateKey, publicPart } from '../self'
import type { SyncStorage } from '../storage'

// What a device that wants to join and the devices of the fleet write for each other (docs/sync.md:
// J1). Six digits of all of it are compared by a person.

const FOLDER = 'joins'

// In their order; `closed` when a person said no.
const STEPS = ['asked', 'answered', 'revealed', 'approved', 'closed'] as const
type Step = (typeof STEPS)[number]

export const AskedSchema = z.object({ commitment: z.string() })

export const AnswerSchema = z.object({ key: z.string(), random: z.string() })
export type Answer = z.infer<typeof AnswerSchema>

export const RevealedSchema = z.object({ keys: PublicKeysSchema, random: z.string() })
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

// The length of each file, by request and step.
export async function joinFiles(storage: SyncStorage): Promise<Map<string, Map<Step, number>>> {
  const requests = new Map<string, Map<Step, number>>()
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
  there: Map<Step, number> | undefined,
): Promise<void> {
  if (there?.get(step) !== file.length) await storage.write(joinPath(request, step), file)
}

export async function removeRequest(storage: SyncStorage, request: string): Promise<void> {
  for (const step of STEPS) await storage.remove(joinPath(request, step))
}

// Says nothing about what will be revealed, and lets nothing else be revealed.
export function commitmentTo({ fleet, request }: Request, { keys, random }: Revealed): string {
  return hashOf(['commitment', fleet, request, keys.signing, keys.sealing, random]).toString('hex')
}

// All devices that have this key of the fleet give the same answer.
export function answerTo(
  { fleet, request }: Request,
  commitment: string,
  fleetKey: Uint8Array,
): { answer: Answer; key: KeyObject } {
  const purpose = JSON.stringify(['zelkora join', fleet, request])
  const bytes = Buffer.from(hkdfSync('sha256', fleetKey, commitment, purpose, 64))
  const key = privateKey('x25519', bytes.subarray(0, 32))
  const random = bytes.subarray(32).toString('base64')
  return { answer: { key: publicPart(key), random }, key }
}

// Nobody in between can make both sides show the same one, but by luck.
export function codeOf(request: Request, answer: Answer, revealed: Revealed): string {
  const commitment = commitmentTo(request, revealed)
  const hash = hashOf(['code', request.fleet, commitment, answer.key, answer.random])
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

function welcomePurpose({ fleet, request }: Request): string {
  return JSON.stringify(['zelkora welcome', fleet, request])
}

function hashOf(parts: string[]): Buffer {
  return createHash('sha256').update(JSON.stringify(parts)).digest()
}
