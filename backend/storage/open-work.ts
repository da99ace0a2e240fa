import { openSealedDrafts } from '../capture/drafts'
import type { Context } from '../context'
import { purgeExpired } from '../items/trash'
import { ensureFirstProject } from '../projects/handlers'
import { FileTexts } from '../search/file-texts'
import type { Curtain } from './curtain'
import { IdleLock } from './idle-lock'

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS

// What goes on by itself as long as the store is open. It begins anew each time it is opened.
export class OpenWork {
  private fileTexts: FileTexts | null = null
  private idleLock: IdleLock | null = null
  private firstCleanUp: NodeJS.Timeout | undefined
  private purge: NodeJS.Timeout | undefined

  constructor(private readonly curtain: Curtain) {}

  begin(context: Context): void {
    ensureFirstProject(context)
    openSealedDrafts(context)
    context.masking.remember()
    emptyTrash(context)
    context.cleaner.open()
    context.attachmentEncryption.wake()
    this.fileTexts = new FileTexts(context)
    this.idleLock = new IdleLock(context)
    context.sync.open(context)
    if (!this.curtain.isDown) this.openDoors(context)
    const cleanUp = () => {
      // What the last run left, and what came to an open page with moved text.
      this.fileTexts?.wake()
      context.cleaner.run()
    }
    // Not while the first pages open.
    this.firstCleanUp = setTimeout(cleanUp, MINUTE_MS).unref()
    this.purge = setInterval(() => {
      emptyTrash(context)
      cleanUp()
    }, HOUR_MS).unref()
  }

  // To all who show or give out what is written, beside the pages.
  openDoors(context: Context): void {
    const { log, navigation, reminders } = context
    reminders.begin()
    for (const server of serversOf(context)) void server.open(context)
    navigation.storeOpened().catch(error => log.error('navigate', error))
  }

  async closeDoors(context: Context): Promise<void> {
    context.reminders.close()
    await Promise.all(serversOf(context).map(server => server.close()))
  }

  filesCame(): void {
    this.fileTexts?.wake()
  }

  heardInput(): void {
    this.idleLock?.heardInput()
  }

  // Afterwards nothing writes but what the user does.
  async end(context: Context): Promise<void> {
    clearTimeout(this.firstCleanUp)
    clearInterval(this.purge)
    this.idleLock?.close()
    context.cleaner.close()
    this.fileTexts?.close()
    this.fileTexts = null
    await Promise.all([
      context.sync.close(),
      context.attachmentEncryption.stop(),
      this.closeDoors(context),
    ])
  }
}

// On a full disk that has to wait, and the store opens all the same.
function emptyTrash(context: Context): void {
  try {
    purgeExpired(context)
  } catch (error) {
    context.log.error('trash', error)
  }
}

function serversOf({ captureChannel, mcpServer }: Context) {
  return [captureChannel, mcpServer]
}
