/*
 * Turns a changelog entry into what is shown of it: a title line, and a list of items in the
 * chosen language whose inline markup becomes elements.
 */
import {
  type ChangelogEntry,
  formatChangelogDate,
  splitInlineMarkup,
} from '../../../shared/app/changelog'
import type { Locale } from '../../../shared/settings/record'

/**
 * A rollup has its own heading and period per language. A release gets its version with a v in
 * front, as in v1.2.3, and its date, followed by the tag if there is one.
 */
export function changelogEntryTitle(entry: ChangelogEntry, locale: Locale) {
  if (entry.kind === 'rollup') return { heading: entry.heading[locale], meta: entry.period[locale] }
  const date = formatChangelogDate(entry.date, locale)
  return {
    heading: `v${entry.version}`,
    meta: entry.tag ? `${date} · ${entry.tag[locale]}` : date,
  }
}

interface ChangelogItemsProps {
  items: ChangelogEntry['items']
  locale: Locale
}

export function ChangelogItems({ items, locale }: ChangelogItemsProps) {
  return (
    <ul className="flex select-text list-disc flex-col gap-1.5 pl-4.5 text-pretty text-chrome-sm marker:text-subtle">
      {items.map(item => (
        <li key={item.ru}>
          <InlineMarkup text={item[locale]} />
        </li>
      ))}
    </ul>
  )
}

function InlineMarkup({ text }: { text: string }) {
  return splitInlineMarkup(text).map(({ kind, text: part }, index) => {
    // The index is part of the key because the same piece of text can occur twice in one item.
    const key = `${index} ${part}`
    if (kind === 'code') {
      return (
        <code key={key} className="rounded-sm bg-hover px-1 text-chrome-xs">
          {part}
        </code>
      )
    }
    return kind === 'strong' ? (
      <strong key={key} className="font-strong">
        {part}
      </strong>
    ) : (
      part
    )
  })
}
