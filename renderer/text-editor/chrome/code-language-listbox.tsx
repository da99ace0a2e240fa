/*
 * Shows the language of a text page or code block in a select and reports the user's choice. The
 * first option stands for automatic choice and is translated to null on the way out, so callers
 * never see its internal value.
 */
import { noteCodeLangLabel } from '../../../shared/code/detection/labels'
import {
  CODE_PAGE_LANGUAGES,
  type NoteCodeLanguage,
  PAGE_CODE_LANGUAGES,
  type TextPageLanguage,
} from '../../../shared/code/languages'
import type { Translate } from '../../../shared/translate'
import { Select, useT } from '../../ui'

// Of a text page, or of a code block.
export type ToolbarLanguage = TextPageLanguage | NoteCodeLanguage

export interface CodeLanguageListboxProps {
  language: ToolbarLanguage
  // The user has chosen it.
  languagePinned: boolean
  disabled: boolean
  // Null: by itself, from the text.
  onLanguageChange(language: ToolbarLanguage | null): void
  // Absent: those of a text page.
  languages?: readonly ToolbarLanguage[] | undefined
}

// Never stored.
const AUTO = '__auto'

/**
 * Fixes the order of the menu, not its content: a language passed in languages but missing here
 * would not be offered.
 */
const MENU_ORDER = ['plaintext', ...CODE_PAGE_LANGUAGES, 'log', 'diff', 'plain'] as const

export function CodeLanguageListbox(props: CodeLanguageListboxProps) {
  const { language, languagePinned, disabled, onLanguageChange } = props
  const languages: readonly ToolbarLanguage[] = props.languages ?? PAGE_CODE_LANGUAGES
  const t = useT()
  // The automatic option names the current language, so the user sees what was found without
  // opening the menu.
  const options: { value: ToolbarLanguage | typeof AUTO; label: string }[] = [
    { value: AUTO, label: t('codeLanguage.autoLabel', { label: labelOf(language, t) }) },
  ]
  for (const value of MENU_ORDER) {
    if (languages.includes(value)) options.push({ value, label: labelOf(value, t) })
  }
  // Used while the select is enabled; a disabled one explains instead why the language can't be
  // changed.
  const tip = languagePinned ? 'codeLanguage.pinnedTip' : 'codeLanguage.changeTip'
  return (
    <div className="flex items-center gap-2">
      <span aria-hidden className="text-subtle @max-[45rem]:hidden">
        {t('codeLanguage.label')}
      </span>
      <Select
        value={languagePinned ? language : AUTO}
        onChange={value => onLanguageChange(value === AUTO ? null : value)}
        options={options}
        disabled={disabled}
        ariaLabel={t('codeLanguage.aria')}
        title={t(disabled ? 'codeToolbar.langChangeDisabledLarge' : tip)}
        variant="ghost"
        inputSize="xs"
        fullWidth={false}
      />
    </div>
  )
}

/**
 * The page's own log, diff and plain are named here; the others go to noteCodeLangLabel, and one
 * without a label shows its identifier.
 */
function labelOf(language: ToolbarLanguage, t: Translate): string {
  if (language === 'log') return t('codeLanguage.log')
  if (language === 'diff') return 'Diff'
  return language === 'plain'
    ? t('codeLanguage.text')
    : (noteCodeLangLabel(language, t) ?? language)
}
