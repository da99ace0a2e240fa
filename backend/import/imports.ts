/*
 * Brings a chosen file or folder into a project in two steps: a look that reads the source and
 * answers with a random run token, then a run that redeems the token. General sources go through
 * scan() and run(), single e-mails through previewMail() and runMail(). What a token stands for is
 * kept in memory only, while the store remembers sources by path, so that a later import can go on
 * in the same project. Refusals met while reading or importing reach callers as UserError.
 */
import { statSync } from 'node:fs'
import { extname } from 'node:path'
import type { ImportReport, ImportScan, ImportSource } from '../../shared/channels/import'
import {
  DEFAULT_SPACE_ID,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
} from '../../shared/projects/spaces'
import type { Locale } from '../../shared/settings/record'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { UserError } from '../errors'
import type { ReadGrants } from '../files/read-grants'
import { listFolders } from '../folders/store'
import { randomId } from '../ids'
import { createProject } from '../projects/create'
import { hasProject, listProjects, requireProject, writeStatus } from '../projects/store'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'
import { ImportRun } from './import-run'
import {
  findNotionSource,
  findSource,
  type KnownSource,
  knownEntries,
  rememberSource,
} from './memory'
import { readSource } from './reading'
import { ImportRefusal } from './refusal'
import type { ChosenSource, Contents } from './source'
import { treeOf } from './tree'
import type { ImportAnswer } from './work'

/**
 * Counted on context.uptime(): a preview at 5,000 can be accepted up to and including 605,000.
 */
const MAIL_OFFER_MS = 10 * 60 * 1000

interface Needs extends Basis {
  blobs: BlobFiles
  readGrants: ReadGrants
}

interface Scanned {
  source: ChosenSource
  contents: Contents
}

// The imports of this run of the program. Pages know what they chose and saw by tokens.
export class Imports implements StoreFollower {
  private readonly scans = new Map<string, Scanned>()
  /**
   * Several offers can stand side by side, unlike scans; the expired ones are swept out by the
   * next preview.
   */
  private readonly mails = new Map<string, { source: ChosenSource; endsAt: number }>()
  private running: ImportRun | null = null
  /**
   * Settles when the latest run() does and never rejects, so cutOff() can wait on it without
   * handling that run's error.
   */
  private ended = Promise.resolve()

  constructor(private readonly context: Needs) {}

  async scan(token: string): Promise<ImportScan> {
    const { context } = this
    const source = sourceOf(context, token)
    const { contents } = await answerOf(context, { source })
    if (!contents) throw new Error('The source was not read')
    const { store } = context
    const known = findEarlier(store, { source, contents })
    const before = known && knownEntries(store, known)
    // An item that is gone or in the trash has no address, so its entry does not count as present.
    const tree = treeOf(contents, id => Boolean(before?.get(id)?.address))
    // A source can be remembered although its project is gone; then there is nothing to resume.
    const isResumed = known !== null && hasProject(store, known.projectId)
    const runToken = randomId(32)
    // The wizard shows one at a time.
    this.scans.clear()
    this.scans.set(runToken, { source, contents })
    // Both are taken out so that the sum covers only what is still to come: counts of 5 and 3
    // beside 4 already imported and 1 skipped give 8.
    const { alreadyImported, skipped, ...missing } = tree.counts
    return {
      rootName: contents.name,
      resumeProjectId: isResumed ? known.projectId : null,
      ...(isResumed && { resumeProjectName: requireProject(store, known.projectId).name }),
      ...tree,
      totalToImport: Object.values(missing).reduce((sum, count) => sum + count, 0),
      runToken,
    }
  }

  // `spaceId`: for a new project.
  async run(
    runToken: string,
    projectName: string,
    spaceId: string | undefined,
  ): Promise<ImportReport> {
    const { context } = this
    const scanned = this.scans.get(runToken)
    if (!scanned) throw new UserError('import.sourceGone')
    // Nothing is awaited between this check and setting `running`, so two calls cannot both pass.
    if (this.running) throw new UserError('import.busy')
    const { contents, source } = scanned
    const { store } = context
    const known = store.writeBehind(() => {
      // Also after a run that failed: it made the project.
      const before = findEarlier(store, scanned)
      // With the project still there, `projectName` and `spaceId` go unused.
      if (before && hasProject(store, before.projectId)) {
        // Nobody would find in the archive what he has just brought in.
        const { id, status } = requireProject(store, before.projectId)
        if (status === 'archived') writeStatus(context, id, 'active')
        return before
      }
      // A Notion archive recognised by its pages keeps its earlier path. The upsert then points
      // that row at the new project and keeps its id, and with it the remembered entries; the new
      // path would start a row without them.
      const path = before?.path ?? source.path
      return rememberSource(store, path, newProject(context, projectName, spaceId))
    })
    const run = new ImportRun(context, source, known.projectId, contents, known)
    this.running = run
    const report = forUser(() => run.run())
    this.ended = report.then(
      () => {},
      () => {},
    )
    try {
      return await report
    } finally {
      // Also after a failure, or each later run would be refused as busy. The scan stays, so the
      // same token can be tried again.
      this.running = null
    }
  }

  cancel(): void {
    this.running?.cancel()
  }

  get isRunning(): boolean {
    return this.running !== null
  }

  // What was brought in stays.
  async cutOff(): Promise<void> {
    // Tokens go first, so that none can start another run while the cancelled one winds down.
    this.scans.clear()
    this.mails.clear()
    this.cancel()
    await this.ended
  }

  async previewMail(token: string) {
    const { context } = this
    const source: ChosenSource = { ...sourceOf(context, token), kind: 'eml' }
    const { mail } = await answerOf(context, { source, isPreview: true })
    if (!mail) throw new Error('The e-mail was not read')
    const time = context.uptime()
    for (const [old, { endsAt }] of this.mails) if (endsAt < time) this.mails.delete(old)
    const runToken = randomId(32)
    this.mails.set(runToken, { source, endsAt: time + MAIL_OFFER_MS })
    return { ...mail, runToken }
  }

  async runMail(runToken: string, projectId: string) {
    const { context } = this
    const offer = this.mails.get(runToken)
    // The offer is deleted only after a successful run, so a failed one can be repeated until its
    // time is up.
    if (!offer || offer.endsAt < context.uptime()) {
      throw new UserError('import.sourceGone')
    }
    const { name: projectName } = requireProject(context.store, projectId)
    const { source } = offer
    const { contents } = await answerOf(context, { source })
    if (!contents) throw new Error('The e-mail was not read')
    await forUser(() => new ImportRun(context, source, projectId, contents, null).run())
    this.mails.delete(runToken)
    return { projectName }
  }
}

/**
 * The path decides first; pages are compared only for a Notion archive whose path is unknown.
 */
function findEarlier(store: Store, { contents, source }: Scanned): KnownSource | null {
  const known = findSource(store, source.path)
  return known ?? (source.kind === 'notion' ? findNotionSource(store, contents) : null)
}

function sourceOf(context: Needs, token: string): ChosenSource {
  const path = context.readGrants.take(token)
  const locale = localeOf(context)
  // A file that has vanished gives undefined here instead of throwing, and ends in the same error
  // as a token without a path.
  const found = path && statSync(path, { throwIfNoEntry: false })
  if (!found) throw new UserError('import.sourceGone')
  // Being a directory outweighs the name: a folder called `a.zip` is still a folder. Files with an
  // extension not in `kinds` are read as `enex`.
  const kind = found.isDirectory() ? 'folder' : kinds[extname(path).toLowerCase()]
  return { kind: kind ?? 'enex', path, locale }
}

const kinds: Partial<Record<string, ImportSource>> = { '.zip': 'notion', '.eml': 'eml' }

function localeOf({ settings }: Basis): Locale {
  return settings.get().uiLocale === 'en' ? 'en' : 'ru'
}

async function answerOf(
  context: Needs,
  { source, isPreview = false }: { source: ChosenSource; isPreview?: boolean },
): Promise<ImportAnswer> {
  const { incoming } = context.blobs
  const work = { source: { ...source, incoming }, isPreview }
  await context.blobs.makeFolder()
  return forUser(async () => {
    // Only the first answer is used; returning from the loop also closes the iterator.
    for await (const answer of readSource(work)) return answer
    throw new Error('The source gave no answer')
  })
}

async function forUser<T>(read: () => Promise<T>): Promise<T> {
  try {
    // The await keeps a rejection inside this try; returning the bare promise would let an
    // ImportRefusal past the catch.
    return await read()
  } catch (error) {
    if (!(error instanceof ImportRefusal)) throw error
    throw new UserError(error.key, error.params)
  }
}

function newProject(context: Basis, name: string, shownSpaceId: string | undefined): string {
  const { store } = context
  const spaces = listWorkspaceSpaces(listFolders(store), listProjects(store))
  const spaceId = normalizeActiveSpaceId(shownSpaceId, spaces)
  // The default space is stored as no folder at all.
  const folder_id = spaceId === DEFAULT_SPACE_ID ? null : spaceId
  return createProject(context, { name, folder_id }).id
}
