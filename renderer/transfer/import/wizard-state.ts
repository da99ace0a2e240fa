import type {
  ImportProgress,
  ImportReport,
  ImportScan,
  ImportSource,
} from '../../../shared/channels/import'
import type { MessageKey } from '../../../shared/messages'

// What each source says of itself: while it is chosen, before it is imported, and when it can't
// be read.
export const SOURCE_TEXTS = {
  folder: {
    pick: 'import.pickFolder',
    caption: 'import.pickFolderHint',
    result: 'import.resultFolder',
    failure: 'import.readFolderFailed',
  },
  enex: {
    pick: 'import.pickEnex',
    caption: 'import.pickEnexCaption',
    result: 'import.resultEnex',
    failure: 'import.readFileFailed',
  },
  notion: {
    pick: 'import.pickNotion',
    caption: 'import.pickNotionCaption',
    result: 'import.resultNotion',
    failure: 'import.readArchiveFailed',
  },
  eml: {
    pick: 'import.pickEml',
    caption: 'import.pickEmlCaption',
    result: 'import.resultEml',
    failure: 'import.readEmailFailed',
  },
} as const satisfies Record<
  ImportSource,
  Record<'pick' | 'caption' | 'result' | 'failure', MessageKey>
>

interface Preview {
  source: ImportSource
  scan: ImportScan
  error: string | null
}

export type WizardStep =
  | { kind: 'pick'; isBusy: boolean; error: string | null }
  | ({ kind: 'preview' } & Preview)
  | { kind: 'running'; preview: Preview; progress: ImportProgress }
  | { kind: 'report'; report: ImportReport }

export function percentDone({ done, total }: ImportProgress): number {
  return total === 0 ? 0 : Math.round((done / total) * 100)
}

// The texts of the counters with their numbers, in their order.
export function previewCounters({ counts }: Pick<ImportScan, 'counts'>): [MessageKey, number][] {
  const { alreadyImported, skipped } = counts
  return [
    ['import.countPages', counts.pages],
    ['import.countTextPages', counts.textPages],
    ['import.countDiagrams', counts.diagrams],
    ['import.countAssets', counts.assets],
    ...(skipped > 0 ? [['import.countSkipped', skipped] as [MessageKey, number]] : []),
    ...(alreadyImported > 0
      ? [['import.countAlreadyImported', alreadyImported] as [MessageKey, number]]
      : []),
  ]
}

export function reportCounters(report: ImportReport): [MessageKey, number][] {
  return [
    ['import.countPages', report.pages],
    ['import.countTextPages', report.textPages],
    ['import.countDiagrams', report.diagrams],
    ['import.countLinks', report.links],
    ['import.countAssets', report.attachments],
    ['import.countSkipped', report.skipped.length],
  ]
}
