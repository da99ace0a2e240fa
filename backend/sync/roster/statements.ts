import { createHash, sign, verify } from 'node:crypto'
import { z } from 'zod'
import { nodeOfKeys, PublicKeysSchema, publicKey, type Self } from '../self'

// What members say about who belongs to the fleet. Each statement names the one that made its
// author a member, so they lead back to the first, whose id is the fleet's.

const IdSchema = z.string().regex(/^[0-9a-f]{32}$/)

const InvitationSchema = z.enum(['open', 'phrase'])
export type Invitation = z.infer<typeof InvitationSchema>

const SaidSchema = z.discriminatedUnion('kind', [
  // A device that was revoked comes back by being added once more.
  z.object({
    kind: z.literal('added'),
    // null: it founded the fleet.
    by: IdSchema.nullable(),
    keys: PublicKeysSchema,
    // The words or the file that let a device in are members too (docs/sync.md: J3, J4).
    invitation: InvitationSchema.nullable(),
    time: z.number(),
    // Devices whose place it takes: a backup made this one of them. Missing elsewhere.
    instead: z.array(z.string()).optional(),
    // Makes the id one that nobody can know who wasn't told the statement.
    random: z.string(),
  }),
  z.object({
    kind: z.literal('revoked'),
    by: IdSchema,
    // The statements that had added the device.
    additions: z.array(IdSchema),
    // Whom it had added, as far as the author knew: they stay.
    staying: z.array(IdSchema),
    random: z.string(),
  }),
])
export type Said = z.infer<typeof SaidSchema>
export type Addition = Extract<Said, { kind: 'added' }>
export type Revocation = Extract<Said, { kind: 'revoked' }>

export const SignedSchema = z.object({ text: z.string(), signature: z.string() })
export type Signed = z.infer<typeof SignedSchema>

export interface Statement extends Signed {
  id: string
  said: Said
}

export function state(said: Said, { signingKey }: Self): Statement {
  const text = JSON.stringify(said)
  const signature = sign(null, Buffer.from(text), signingKey).toString('base64')
  return { id: idOf(text), said, text, signature }
}

// What this device kept itself.
export function readStatement({ text, signature }: Signed): Statement {
  return { id: idOf(text), said: JSON.parse(text) as Said, text, signature }
}

// `known` with those of the others whose authors were ever added, in whatever order they come.
// `closed`: additions by which nobody can revoke any more.
export function withGenuine(
  fleet: string,
  known: Statement[],
  others: Signed[],
  closed: ReadonlySet<string>,
): Statement[] {
  const ids = new Set(known.map(({ id }) => id))
  const authors = new Map<string, Addition>()
  const genuine = [...known]
  for (const statement of known) noteAuthor(statement)
  let waiting = others
    .filter(({ text }) => !ids.has(idOf(text)))
    .flatMap(checked)
    .filter(({ said }) => said.kind === 'added' || !closed.has(said.by))
  for (;;) {
    const still = waiting.filter(statement => {
      const { id } = statement
      const author = authorOf(statement)
      if (!author) return true
      if (!ids.has(id) && isSigned(statement, author)) {
        ids.add(id)
        genuine.push(statement)
        noteAuthor(statement)
      }
      return false
    })
    if (still.length === waiting.length) break
    waiting = still
  }
  return genuine.length > known.length ? genuine : known

  function authorOf({ id, said }: Statement): Addition | undefined {
    if (said.by !== null) return authors.get(said.by)
    return said.kind === 'added' && id === fleet ? said : undefined
  }

  function noteAuthor({ id, said }: Statement): void {
    if (said.kind === 'added') authors.set(id, said)
  }
}

export function nodeAdded({ keys }: Addition): string {
  return nodeOfKeys(keys)
}

function checked(signed: Signed): Statement[] {
  try {
    return [{ ...signed, id: idOf(signed.text), said: SaidSchema.parse(JSON.parse(signed.text)) }]
  } catch {
    return []
  }
}

function isSigned({ text, signature }: Signed, { keys }: Addition): boolean {
  const key = publicKey('Ed25519', keys.signing)
  return verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'))
}

function idOf(text: string): string {
  return createHash('sha256').update(text).digest('hex').slice(0, 32)
}
