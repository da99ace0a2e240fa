/*
 * Draws the bar below an open page: how saving stands on the left, then the tools and numbers of
 * the text. A diagram shows the save status alone. The bar counts nothing itself: the numbers come
 * in as `stats`, and when the heavy ones are pending, the popover offers a button that asks the
 * caller for them through `onComputeHeavyStats`. It also hands its element to the toast inset ref.
 */
import { SpellCheck } from 'lucide-react'
import { memo, type ReactNode, useState } from 'react'
import type { ItemLayoutWidth } from '../../../shared/records'
import { readingTimeMinutes } from '../../../shared/text/count'
import { countNoun } from '../../../shared/translate'
import { formatFileSize } from '../../items'
import {
  cn,
  ICON_SM,
  MENU_ITEM_CLASS,
  MenuSeparator,
  PAINTED_APART,
  Popover,
  Tip,
  useLocaleTag,
  useT,
  useToastInsetRef,
} from '../../ui'
import type { EditorStats } from './editor-stats'

export interface SaveStatusProps {
  savedLabel: string | null
  saveFailed: boolean
  /**
   * Says more about a failure. It is shown only together with `saveFailed`.
   */
  saveTrouble?: string | undefined
  onRetrySave?: () => void
}

/**
 * A toggle whose handler is missing isn't drawn at all, so a caller hides a tool by leaving its
 * handler out.
 */
export interface EditorStatusBarProps extends SaveStatusProps {
  stats: EditorStats
  diagramPage: boolean
  // A text page.
  codePage: boolean
  spellcheckEnabled: boolean
  onToggleSpellcheck?: (() => void) | undefined
  layoutWidth?: ItemLayoutWidth
  onToggleLayoutWidth?: (() => void) | undefined
  /**
   * Called from the popover while `stats.heavyPending` is set; the new numbers have to come back
   * through `stats`.
   */
  onComputeHeavyStats(): void
  // What an editor tells of the place of its caret.
  children?: ReactNode
}

// The foot of every open tab: whether it is stored, and what its text amounts to.
export function EditorStatusBar(props: EditorStatusBarProps) {
  const { stats, layoutWidth = 'column' } = props
  const t = useT()
  return (
    <footer
      ref={useToastInsetRef()}
      className={cn(
        'flex h-bar-status shrink-0 items-center border-surface-border border-t bg-chrome px-3 text-chrome-xs text-subtle tabular-nums',
        PAINTED_APART,
      )}
    >
      <SaveStatus {...props} />
      {!props.diagramPage && (
        <>
          {props.children}
          {(stats.numericCount ?? 0) >= 2 && <NumericSummary stats={stats} />}
          {props.onToggleLayoutWidth && (
            <Tip content={t('editorStatusBar.layoutTip')}>
              <StatusBarButton onClick={props.onToggleLayoutWidth}>
                {t(
                  layoutWidth === 'full'
                    ? 'editorStatusBar.layoutFull'
                    : 'editorStatusBar.layoutColumn',
                )}
              </StatusBarButton>
            </Tip>
          )}
          {props.onToggleSpellcheck && (
            <NoteSpellcheckToggle
              enabled={props.spellcheckEnabled}
              onToggle={props.onToggleSpellcheck}
            />
          )}
          <StatsButton {...props} />
        </>
      )}
    </footer>
  )
}

/**
 * The saved label has two possible places: outside the live region at first, inside it once there
 * has been trouble. So a screen reader announces the failure and the recovery, but not each
 * ordinary save.
 */
export function SaveStatus({ savedLabel, saveFailed, saveTrouble, onRetrySave }: SaveStatusProps) {
  const t = useT()
  // With no `saveTrouble` the filter drops it, and the general message stands alone without a
  // trailing dot and blank.
  const trouble = [t('editorStatusBar.saveError'), saveTrouble].filter(Boolean).join('. ')
  // Each pause in the typing ends with it: read aloud, it would talk into the next words. Only whoever has
  // heard of trouble hears that it is over.
  const saved = !saveFailed && <span className="truncate">{savedLabel}</span>
  // Starts as true when the bar appears with a save that has already failed, so that recovery is
  // announced too.
  const [hadTrouble, setHadTrouble] = useState(saveFailed)
  // Setting state while rendering makes React render again at once, before its children. The check
  // for `hadTrouble` ends it after one round. Nothing sets it back to false, so later saves are
  // announced for as long as this component stays mounted.
  if (saveFailed && !hadTrouble) setHadTrouble(true)
  return (
    <div className="flex min-w-0 flex-1 items-center pl-1.5">
      <div role="status" className="contents">
        {saveFailed && (
          <>
            <Tip content={trouble}>
              <span className="truncate text-danger">{trouble}</span>
            </Tip>
            {onRetrySave && (
              <StatusBarButton
                className="ml-1 text-fg underline underline-offset-2"
                onClick={onRetrySave}
              >
                {t('editorStatusBar.retry')}
              </StatusBarButton>
            )}
          </>
        )}
        {hadTrouble && saved}
      </div>
      {!hadTrouble && saved}
    </div>
  )
}

/**
 * `className` is taken out and merged, while the other props are spread last: a caller's own
 * `onMouseDown` would replace the one that keeps the focus in the editor, and has to prevent the
 * default itself.
 */
export function StatusBarButton({ className, ...props }: React.ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={cn(
        'inline-flex h-6 shrink-0 items-center rounded-sm px-1.5 hover:bg-hover hover:text-fg aria-expanded:bg-hover aria-expanded:text-fg',
        className,
      )}
      // The editor keeps the keyboard.
      onMouseDown={event => event.preventDefault()}
      {...props}
    />
  )
}

// The numbers beside it change with what is typed.
const NoteSpellcheckToggle = memo(function NoteSpellcheckToggle({
  enabled,
  onToggle,
}: {
  /**
   * The memo around this holds only while `onToggle` stays the same function between renders; a
   * new one each time would draw the button anew with every keystroke.
   */
  enabled: boolean
  onToggle(): void
}) {
  const t = useT()
  // Names what a click will do, so it changes with the state.
  const label = t(enabled ? 'noteSpellcheck.disable' : 'noteSpellcheck.enable')
  return (
    <Tip content={label}>
      <StatusBarButton
        aria-label={label}
        aria-pressed={enabled}
        className={enabled ? 'text-fg' : 'opacity-70'}
        onClick={onToggle}
      >
        <SpellCheck aria-hidden size={ICON_SM} />
      </StatusBarButton>
    </Tip>
  )
})

/**
 * The button in the bar shows a short form, the popover the rest. A code page gives lines and
 * size. Other pages give words and chars, or the chars alone while the heavy numbers are pending,
 * as `words` is 0 then and would mislead.
 */
function StatsButton(props: EditorStatusBarProps) {
  const { stats, codePage, onComputeHeavyStats } = props
  const t = useT()
  const locale = useLocaleTag()
  const chars = t('editorStatusBar.charsAbbr', { count: stats.chars })
  const words = countNoun(locale, stats.words, t('editorStatusBar.wordForms'))
  const lines = countNoun(locale, stats.lines, t('editorStatusBar.lineForms'))
  // Without a byte count the number of chars stands in for it. The two are equal for plain ASCII,
  // while a Cyrillic letter takes two bytes in UTF-8.
  const size = formatFileSize(stats.bytes ?? stats.chars)
  return (
    <Popover
      align="right"
      label={t('editorStatusBar.noteStats')}
      tip={t(codePage ? 'editorStatusBar.codeStatsTitle' : 'editorStatusBar.wordStatsTitle')}
      contentClassName="w-[240px]"
      trigger={
        <StatusBarButton>
          {codePage ? `${lines} · ${size}` : stats.heavyPending ? chars : `${words} · ${chars}`}
        </StatusBarButton>
      }
    >
      <EditorStatsPopoverContent stats={stats} onComputeHeavyStats={onComputeHeavyStats} />
    </Popover>
  )
}

/**
 * While the heavy numbers are pending there are just the chars and the button that asks for the
 * others. The checklist and the table numbers don't depend on that and follow in both cases: the
 * first from one entry on, the second from two numeric cells on.
 */
function EditorStatsPopoverContent({
  stats,
  onComputeHeavyStats,
}: Pick<EditorStatusBarProps, 'stats' | 'onComputeHeavyStats'>) {
  const t = useT()
  // Used only if there are words; an empty text gets a dash instead of a time.
  const mins = readingTimeMinutes(stats.words)
  return (
    <>
      {stats.heavyPending ? (
        <>
          <StatRow label={t('editorStatusBar.chars')} value={stats.chars} />
          <Tip content={t('editorStatusBar.heavyStatsTip')}>
            <button type="button" className={MENU_ITEM_CLASS} onClick={onComputeHeavyStats}>
              {t('editorStatusBar.computeHeavyStats')}
            </button>
          </Tip>
        </>
      ) : (
        <>
          <StatRow label={t('editorStatusBar.words')} value={stats.words} />
          <StatRow label={t('editorStatusBar.chars')} value={stats.chars} />
          <StatRow label={t('editorStatusBar.charsNoSpaces')} value={stats.charsNoSpaces ?? 0} />
          <StatRow
            label={t('editorStatusBar.readingTime')}
            value={stats.words > 0 ? t('editorStatusBar.readingTimeValue', { mins }) : '—'}
          />
        </>
      )}
      {(stats.checklistTotal ?? 0) > 0 && (
        <StatRow
          label={t('editorStatusBar.checklist')}
          value={`✓ ${stats.checklistDone ?? 0} / ${stats.checklistTotal}`}
        />
      )}
      {(stats.numericCount ?? 0) >= 2 && (
        <>
          <MenuSeparator />
          <StatRow label={t('editorStatusBar.sum')} value={stats.numericSum} />
          <StatRow label={t('editorStatusBar.average')} value={stats.numericAvg} />
          <StatRow label={t('editorStatusBar.min')} value={stats.numericMin} />
          <StatRow label={t('editorStatusBar.max')} value={stats.numericMax} />
          <StatRow label={t('editorStatusBar.numericCells')} value={stats.numericCount ?? 0} />
        </>
      )}
    </>
  )
}

function StatRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <p className="flex min-h-6 items-center justify-between gap-4 px-2 text-chrome-xs text-muted">
      {label}
      <span className="text-fg tabular-nums">{value}</span>
    </p>
  )
}

/**
 * Stands in the bar under the same condition as the block in the popover, two numeric cells or
 * more. Sum and average arrive as finished strings: cells with 2 and 4 could read "Σ 6 · μ 3 · n
 * 2".
 */
function NumericSummary({ stats }: { stats: EditorStats }) {
  const t = useT()
  return (
    <Tip content={t('editorStatusBar.numericSummaryTip')}>
      <span className="truncate px-1.5">
        {`Σ ${stats.numericSum} · μ ${stats.numericAvg} · n ${stats.numericCount}`}
      </span>
    </Tip>
  )
}
