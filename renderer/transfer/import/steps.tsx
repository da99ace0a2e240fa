import { Archive, FileText, FolderInput, LoaderCircle, type LucideIcon, Mail } from 'lucide-react'
import { type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import type { ImportProgress, ImportReport, ImportSource } from '../../../shared/channels/import'
import type { MessageKey } from '../../../shared/messages'
import {
  Button,
  CutText,
  ICON_LG,
  ICON_MD,
  Input,
  LIST_RENDER_CAP,
  SectionLabel,
  ShowMoreRow,
  Tip,
  useListRenderCap,
  useT,
} from '../../ui'
import { ScanTree } from './scan-tree'
import {
  percentDone,
  previewCounters,
  reportCounters,
  SOURCE_TEXTS,
  type WizardStep,
} from './wizard-state'

const others: [ImportSource, LucideIcon][] = [
  ['enex', FileText],
  ['notion', Archive],
  ['eml', Mail],
]

export function PickStep({
  isBusy,
  error,
  onPick,
  onRestore,
}: Omit<Extract<WizardStep, { kind: 'pick' }>, 'kind'> & {
  onPick(source: ImportSource): void
  onRestore(): void
}) {
  const t = useT()
  const FolderIcon = isBusy ? LoaderCircle : FolderInput
  return (
    <div className="flex flex-col items-center text-center">
      <p className="max-w-[26rem] text-balance text-muted">{t(SOURCE_TEXTS.folder.caption)}</p>
      <Button
        autoFocus
        variant="primary"
        className="mt-4 h-control-lg px-4"
        disabled={isBusy}
        onClick={() => onPick('folder')}
      >
        <FolderIcon aria-hidden size={ICON_MD} className={isBusy ? 'animate-spin' : undefined} />
        {t(SOURCE_TEXTS.folder.pick)}
      </Button>
      <SectionLabel density="panel" className="mt-6">
        {t('import.otherSources')}
      </SectionLabel>
      <div className="mt-2 flex flex-wrap justify-center gap-x-3 gap-y-4">
        {others.map(([source, Icon]) => (
          <OtherSource
            key={source}
            icon={Icon}
            label={t(SOURCE_TEXTS[source].pick)}
            caption={t(SOURCE_TEXTS[source].caption)}
            disabled={isBusy}
            onClick={() => onPick(source)}
          />
        ))}
      </div>
      <ErrorText>{error}</ErrorText>
      <p className="mt-6 w-full border-surface-border border-t pt-4 text-chrome-sm text-muted">
        {t('import.restoreHint')}{' '}
        <button type="button" className="text-accent hover:underline" onClick={onRestore}>
          {t('import.restoreHintLink')}
        </button>
      </p>
    </div>
  )
}

function OtherSource({
  icon: Icon,
  label,
  caption,
  disabled,
  onClick,
}: {
  icon: LucideIcon
  label: string
  caption: string
  disabled: boolean
  onClick(): void
}) {
  const captionId = useId()
  return (
    <div className="flex w-[13rem] flex-col gap-1">
      <Button
        variant="outline"
        className="h-control-lg w-full px-2 text-chrome-sm"
        aria-describedby={captionId}
        disabled={disabled}
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_MD} />
        {label}
      </Button>
      <span id={captionId} className="text-chrome-xs text-subtle">
        {caption}
      </span>
    </div>
  )
}

export function PreviewStep({
  source,
  scan,
  error,
  name,
  onRename,
}: Omit<Extract<WizardStep, { kind: 'preview' }>, 'kind'> & {
  name: string
  onRename(name: string): void
}) {
  const t = useT()
  const nameId = useId()
  const { resumeProjectId, resumeProjectName = '', totalToImport, tree } = scan
  return (
    <>
      <label htmlFor={nameId} className="mb-1 block text-chrome-sm text-muted">
        {t('import.projectLabel')}
      </label>
      <Input
        id={nameId}
        className="w-full"
        value={name}
        disabled={resumeProjectId !== null}
        onChange={event => onRename(event.target.value)}
      />
      {resumeProjectId !== null && (
        <p className="wrap-anywhere mt-2 text-pretty text-chrome-sm text-muted">
          {t('import.resumeHint', { name: resumeProjectName })}
        </p>
      )}
      <div className="mt-3 max-h-64 overflow-y-auto rounded-lg border border-border-strong p-1">
        {tree.length > 0 ? (
          <ScanTree nodes={tree} depth={0} />
        ) : (
          <p className="p-3 text-center text-muted">{t('import.emptyFolder')}</p>
        )}
      </div>
      <Counters counters={previewCounters(scan)} className="mt-3 font-strong text-chrome-sm" />
      <p className="mt-1 text-pretty text-chrome-sm text-muted">{t(SOURCE_TEXTS[source].result)}</p>
      {totalToImport === 0 && <p className="mt-3">{t('import.nothingToImport')}</p>}
      <ErrorText>{error}</ErrorText>
      <p className="mt-4 border-surface-border border-t pt-3 text-pretty text-chrome-xs text-subtle">
        {t('import.oneShotNote')}
      </p>
    </>
  )
}

export function RunningStep({ progress }: { progress: ImportProgress }) {
  const t = useT()
  const { done, file, total } = progress
  const percent = percentDone(progress)
  // Whoever presses Enter twice doesn't mean the button that stands there next, which breaks it off.
  const step = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => step.current?.focus(), [])
  return (
    <div ref={step} tabIndex={-1} className="py-2 outline-none">
      <p className="flex items-center gap-2.5">
        <LoaderCircle aria-hidden size={ICON_LG} className="shrink-0 animate-spin text-muted" />
        {t('import.progress', { done, total })}
      </p>
      <div
        role="progressbar"
        aria-valuenow={percent}
        aria-label={t('import.title')}
        className="mt-3 h-1.5 overflow-hidden rounded-full bg-hover"
      >
        <div
          className="h-full rounded-full bg-accent-solid transition-[width] duration-150 ease-out"
          style={{ width: `${percent}%` }}
        />
      </div>
      {/* Keeps its line, so that nothing jumps. */}
      <p className="mt-2 flex h-5 text-chrome-sm text-subtle">
        {file !== '' && <CutText>{file}</CutText>}
      </p>
    </div>
  )
}

export function ReportStep({ report }: { report: ImportReport }) {
  const t = useT()
  const { cancelled, skipped, warnings } = report
  return (
    <>
      <p>{t(cancelled ? 'import.cancelledNote' : 'import.done')}</p>
      <Counters counters={reportCounters(report)} className="mt-1 font-strong" />
      <Lines lines={skipped}>
        {({ reason, relPath }) => (
          <Tip key={relPath} content={relPath}>
            {/* Of a long path the end is cut, not the reason behind it. */}
            <li className="flex whitespace-pre">
              <span className="truncate">{relPath}</span>
              <span className="max-w-3/4 shrink-0 truncate"> — {reason}</span>
            </li>
          </Tip>
        )}
      </Lines>
      <Lines lines={warnings}>
        {warning => (
          <li key={warning} className="wrap-anywhere">
            {warning}
          </li>
        )}
      </Lines>
    </>
  )
}

function Lines<Line>({
  lines,
  children,
}: {
  lines: readonly Line[]
  children(line: Line): ReactNode
}) {
  const capped = useListRenderCap(lines, LIST_RENDER_CAP, '')
  if (lines.length === 0) return null
  return (
    <ul className="mt-3 max-h-32 overflow-y-auto rounded-lg border border-border-strong px-3 py-2 text-chrome-sm text-muted">
      {capped.visible.map(children)}
      {capped.hiddenCount > 0 && (
        <li>
          <ShowMoreRow count={capped.nextChunk} onClick={capped.showMore} />
        </li>
      )}
    </ul>
  )
}

function Counters({
  counters,
  className,
}: {
  counters: readonly [MessageKey, number][]
  className: string
}) {
  const t = useT()
  return (
    <p className={className}>{counters.map(([key, count]) => t(key, { count })).join(' · ')}</p>
  )
}

function ErrorText({ children }: { children: string | null }) {
  return (
    children !== null && (
      <p role="alert" className="wrap-anywhere mt-3 text-danger">
        {children}
      </p>
    )
  )
}
