/*
 * Lists the changelog entries that releasesUpTo gives for the running version, as an accordion.
 * One number of state decides which entry is unfolded, and the items of the others aren't rendered
 * at all. The list scrolls within the section.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { type ChangelogEntry, releasesUpTo } from '../../../shared/app/changelog'
import { CHANGELOG } from '../../../shared/app/changelog-entries'
import { cn, ICON_SM, SectionLabel, useLocale, useT } from '../../ui'
import { ChangelogItems, changelogEntryTitle } from './changelog-items'

interface ChangelogSectionProps {
  appVersion: string
  /**
   * Falls back to the built-in changelog; another list can be passed in its place.
   */
  entries?: readonly ChangelogEntry[]
}

// One of the entries is open, or none.
export function ChangelogSection({ appVersion, entries = CHANGELOG }: ChangelogSectionProps) {
  const t = useT()
  const { locale } = useLocale()
  // Holds a position in the list shown, not an entry. It starts at 0, so the first entry is open,
  // and -1 matches no position, so none is. Pressing entry 2 sets 2 and thereby closes entry 0;
  // pressing it again sets -1.
  const [open, setOpen] = useState(0)
  return (
    <section className="mt-5 flex min-h-0 flex-1 flex-col">
      <SectionLabel density="panel" gap="flush" as="h4" className="mb-1">
        {t('help.changelogTitle')}
      </SectionLabel>
      <ol className="list-fade min-h-48 flex-1 overflow-y-auto">
        {releasesUpTo(entries, appVersion).map((entry, index) => {
          // The heading is also the React key, so no two entries shown may share one.
          const { heading, meta } = changelogEntryTitle(entry, locale)
          const isOpen = index === open
          return (
            <li key={heading}>
              <button
                type="button"
                aria-expanded={isOpen}
                className="flex min-h-control w-full items-center gap-1.5 rounded-md px-1.5 text-left hover:bg-hover"
                onClick={() => setOpen(isOpen ? -1 : index)}
              >
                <ChevronRight
                  aria-hidden
                  size={ICON_SM}
                  className={cn('shrink-0 text-subtle', isOpen && 'rotate-90')}
                />
                <span className="font-code text-chrome-sm">{heading}</span>
                <span className="text-chrome-xs text-muted">{meta}</span>
              </button>
              {isOpen && (
                <div className="pt-1 pr-2 pb-3 pl-6.5">
                  <ChangelogItems items={entry.items} locale={locale} />
                </div>
              )}
            </li>
          )
        })}
      </ol>
    </section>
  )
}
