/*
 * Puts what is wrong with the store into words in both languages, and leads the user from a lost
 * store to a usable one. With a browser, each backup gets a window that offers it or an empty
 * store, and a damaged backup leads on to the next. Without one, the same advice goes to the
 * terminal and the process ends.
 */
import { isDamaged } from '../backend/backup/refusal'
import {
  backupsOfLost,
  beginAnew,
  bringBack,
  restoreCommand,
  withWayBack,
} from '../backend/backup/restoring/without-store'
import { UserError } from '../backend/errors'
import { type Home, openHome } from '../backend/home'
import { StoreError, storeError } from '../backend/store/open'
import { type MessageKey, t } from '../shared/translate'
import { askQuestion } from './desktop/question'
import { showTrouble, type Trouble, type WindowLook } from './trouble-window'

export function describeTrouble(error: unknown, home: string): Trouble {
  const cause = storeError(error, home)
  const isBroken = cause instanceof StoreError && cause.kind === 'damaged'
  // Only a damaged store gets the way back added; any other cause is told as it is.
  const known = isBroken ? withWayBack(cause, openHome(home)) : cause
  if (known instanceof UserError) return inBoth(known.key, known.params)
  const message = error instanceof Error ? error.message : String(error)
  return {
    ru: `Zelkora не может работать с папкой ${home}. Ваши данные не тронуты. ${message}`,
    en: `Zelkora cannot use the folder ${home}. Your data was left as it is. ${message}`,
  }
}

function inBoth(key: MessageKey, params?: Record<string, string | number>): Trouble {
  return { ru: t('ru', key, params), en: t('en', key, params) }
}

// The user isn't asked, for scripts do it too. Whoever meant another store finds the way back.
export async function bringBackAndTell(home: Home, backup: string): Promise<void> {
  const path = await bringBack(home, backup)
  if (!path) return
  const { ru, en } = inBoth('storeTrouble.kept', { path, command: restoreCommand(home, path) })
  console.log(`${ru}\n${en}`)
}

// An empty store in the place of a lost one would greet its user as if he had never written anything.
// Returns when there is a store again, or is to be an empty one.
export async function settleLoss(
  home: Home,
  browser: string | null,
  look: WindowLook,
): Promise<void> {
  const backups = backupsOfLost(home)
  const lost = inBoth('storeTrouble.lost', { path: home.database })
  if (!browser) {
    // The first of the list is taken for the latest.
    const [last] = backups
    const command = last && restoreCommand(home, last.path)
    const wayBack = last
      ? inBoth('storeTrouble.lostBackup', { time: last.time, command: command ?? '' })
      : inBoth('storeTrouble.lostNoBackup')
    const { ru, en } = joined(lost, wayBack, inBoth('storeTrouble.lostAnew'))
    console.error(`${ru}\n\n${en}`)
    process.exit(1)
  }
  const anew = { name: inBoth('storeTrouble.beginAnew'), run: () => beginAnew(home) }
  let trouble = lost
  for (const { path, time } of backups) {
    const bringing = {
      name: inBoth('storeTrouble.bringBack', { time }),
      isUnderWay: inBoth('storeTrouble.bringingBack'),
      run: () => bringBack(home, path),
    }
    try {
      if (await showTrouble(trouble, browser, look, [bringing, anew])) return
      // The window was closed without a choice: the program ends, and that is no failure.
      process.exit(0)
    } catch (error) {
      // Thrown by `bringBack` inside `showTrouble`, whose window is gone by now. Any other error
      // ends the search.
      if (!isDamaged(error)) throw error
      // Built from `lost` each time, so the next window names only the backup that failed just
      // before.
      trouble = joined(lost, inBoth('storeTrouble.backupDamaged', { time }))
    }
  }
  // Reached with no backups at all or with every one damaged. In the second case the text still
  // names the last of them.
  trouble = joined(trouble, inBoth('storeTrouble.lostNoBackup'))
  if (!(await showTrouble(trouble, browser, look, [anew]))) process.exit(0)
}

function joined(...parts: Trouble[]): Trouble {
  // The empty line between the parts survives in the window, whose paragraphs are styled
  // `pre-line`.
  const join = (locale: keyof Trouble) => parts.map(part => part[locale]).join('\n\n')
  return { ru: join('ru'), en: join('en') }
}

// The store had a password and has none now.
export async function mayBePlain(): Promise<boolean> {
  const question = (['ru', 'en'] as const).map(locale => t(locale, 'storeTrouble.mayBePlain'))
  // Anything but a plain yes counts as no.
  return (await askQuestion(question.join('\n\n'))) === true
}
