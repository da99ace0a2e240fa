/*
 * Draws the settings of the file search, which fold out under a button. It keeps no state: values
 * come in as props, and a control hands back only the field that it changed, for the owner to
 * merge. The choice of mode decides which controls are there.
 */
import { type ReactNode, useId } from 'react'
import type { ExtractProfile, ExtractQuery } from '../../../shared/channels/extract'
import { EXTRACT_DELIMITER_MAX_CHARS, EXTRACT_WINDOW_CHARS } from '../../../shared/limits'
import { Button, Checkbox, Input, Select, useT } from '../../ui'
import { formatCount } from './search-file'

/**
 * All of a query but its text, so that the form can spread the settings into an ExtractQuery and
 * add what is typed.
 */
export type SearchSettings = Omit<ExtractQuery, 'query'>

interface FileSearchSettingsProps {
  /**
   * Here the delimiter is the one in force: FileSearch fills in the candidate's token while none
   * has been typed.
   */
  settings: SearchSettings
  /**
   * Undefined until there is a profile, or when the profile names no candidate. It only serves the
   * note under the delimiter.
   */
  candidate: ExtractProfile['recordCandidates'][number] | undefined
  isOpen: boolean
  /**
   * Holds for the button that folds the settings as well, so during a scan they can be neither
   * changed nor folded.
   */
  isDisabled: boolean
  onToggle(): void
  /**
   * Gets a part, not the whole: ticking the box for case gives { caseSensitive: true }. The owner
   * must keep the other fields.
   */
  onChange(change: Partial<SearchSettings>): void
}

export function FileSearchSettings({
  settings: { mode, delimiter, encoding, caseSensitive, allWords, plain },
  candidate,
  isOpen,
  isDisabled,
  onToggle,
  onChange,
}: FileSearchSettingsProps) {
  const t = useT()
  // Ties the note on a missing delimiter to its input for screen readers. The id differs for each
  // instance, so two forms on a page would not clash.
  const id = useId()
  // Delimiter and allWords are shown in this mode only. Switching to 'windows' hands over nothing
  // but the mode, so their values are there again on the way back.
  const isRecords = mode === 'records'
  // Makes each check box follow isDisabled. `change` gets the state after the click. The box for
  // service lines shows the reverse of `plain`: ticking it hands over plain: false.
  const check = (text: string, checked: boolean, change: (checked: boolean) => void) => (
    <Check text={text} checked={checked} disabled={isDisabled} onChange={change} />
  )
  return (
    <>
      <Button
        variant="text"
        aria-expanded={isOpen}
        disabled={isDisabled}
        className="self-start"
        onClick={onToggle}
      >
        {t('extract.configure')} ▾
      </Button>
      {isOpen && (
        <div className="flex flex-col gap-2">
          {check(t('extract.modeRecords'), isRecords, checked =>
            onChange({ mode: checked ? 'records' : 'windows' }),
          )}
          <p className="text-chrome-xs text-subtle">
            {isRecords
              ? t('extract.modeHintRecords')
              : t('extract.modeHintWindows', { n: EXTRACT_WINDOW_CHARS })}
          </p>
          {isRecords && (
            <>
              <Field label={t('extract.delimiterLabel')}>
                <Input
                  inputSize="sm"
                  value={delimiter}
                  maxLength={EXTRACT_DELIMITER_MAX_CHARS}
                  spellCheck={false}
                  disabled={isDisabled}
                  aria-label={t('extract.delimiterLabel')}
                  aria-invalid={delimiter === ''}
                  aria-describedby={delimiter === '' ? `${id}-required` : undefined}
                  onChange={event => onChange({ delimiter: event.target.value })}
                />
              </Field>
              {delimiter === '' && (
                <p id={`${id}-required`} className="text-chrome-xs text-danger">
                  {t('extract.delimiterRequired')}
                </p>
              )}
              {candidate && (
                <p className="text-chrome-xs text-subtle wrap-anywhere">
                  {t('extract.recordsExact', {
                    token: candidate.token,
                    count: formatCount(candidate.count),
                  })}
                </p>
              )}
            </>
          )}
          <Field label={t('extract.encodingLabel')}>
            <Select
              inputSize="sm"
              ariaLabel={t('extract.encodingLabel')}
              value={encoding}
              disabled={isDisabled}
              options={[
                { value: 'auto', label: t('extract.encodingAuto') },
                { value: 'utf-8', label: 'UTF-8' },
                { value: 'windows-1251', label: 'Windows-1251' },
              ]}
              onChange={value => onChange({ encoding: value })}
            />
          </Field>
          {check(t('extract.caseSensitive'), caseSensitive, checked =>
            onChange({ caseSensitive: checked }),
          )}
          {check(t('extract.serviceLines'), !plain, checked => onChange({ plain: !checked }))}
          {isRecords &&
            check(t('extract.allWords'), allWords, checked => onChange({ allWords: checked }))}
        </div>
      )}
    </>
  )
}

interface CheckProps {
  text: string
  checked: boolean
  disabled: boolean
  onChange(checked: boolean): void
}

/**
 * `state` is checked and disabled. The box shows what the owner holds, so it changes only once the
 * owner has taken the change. The label around it lets a press on the text count as well.
 */
function Check({ text, onChange, ...state }: CheckProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the check box is one
    <label className="flex items-center gap-2">
      <Checkbox {...state} onChange={event => onChange(event.target.checked)} />
      {text}
    </label>
  )
}

/**
 * The caption is a plain span and names nothing for a screen reader, so the control put inside
 * needs a label of its own.
 */
function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex items-center gap-3">
      <span className="w-40 shrink-0 text-muted">{label}</span>
      {children}
    </div>
  )
}
