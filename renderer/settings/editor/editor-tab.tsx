/*
 * Shows the editor settings and turns each control into a change of the editor block. What is
 * shown comes from the settings passed in. A control hands a small patch to changeEditor, which
 * merges it into the current block and passes the result on through change. Nothing is kept in the
 * component itself, so a new value appears once the settings come back with it.
 */
import {
  resolveEditorSpellcheckSettings,
  SPELLCHECK_LANGUAGES,
} from '../../../shared/channels/spellcheck'
import type { EditorSettings } from '../../../shared/settings/record'
import { applyCodeFont, Select, useT } from '../../ui'
import { ToggleChip } from '../choices'
import type { TabProps } from '../tabs'
import { Field, Hint, SettingsSwitchRow, TabHeader } from '../widgets'
import { SpellcheckDictionary } from './spellcheck-dictionary'

/**
 * Each name becomes an option value with quotes and a fallback, so 'Fira Code' is stored as 'Fira
 * Code', monospace. The stored value has to equal an option's value exactly for the select to find
 * it again, so a change to this list or to that format affects fonts already chosen.
 */
const CODE_FONTS = ['JetBrains Mono', 'Fira Code', 'Cascadia Code', 'Consolas', 'Courier New']

export function EditorTab({ settings: { editor }, change }: TabProps) {
  const t = useT()
  const spellcheck = resolveEditorSpellcheckSettings(editor)

  // Takes a function rather than a finished patch, so that it is worked out from the settings at
  // the moment of the change and not from those of the last render. Two quick changes then build
  // on each other.
  function changeEditor(patch: (now: EditorSettings) => Partial<EditorSettings>) {
    change(settings => {
      // The chips show the resolved languages, so a toggle has to start from the same list.
      // Whichever setting is changed, the resolved list is written along with it.
      const { languages } = resolveEditorSpellcheckSettings(settings.editor)
      const now = { ...settings.editor, spellcheckLanguages: languages }
      // The block is returned whole, with the fields that weren't touched. The patch is spread
      // last so that it wins over them.
      return { editor: { ...now, ...patch(now) } }
    })
  }

  // With ru and en chosen, toggling en leaves ru, and toggling de gives ru, en, de: a new language
  // goes to the end.
  function toggleLanguage(code: string) {
    changeEditor(({ spellcheckLanguages: codes }) => ({
      spellcheckLanguages: codes.includes(code)
        ? codes.filter(each => each !== code)
        : [...codes, code],
    }))
  }

  // The language chips are there only while spellcheck is on. The dictionary part is rendered
  // either way and gets the flag, since the taught words can be listed even when the check is off.
  return (
    <>
      <TabHeader title={t('settings.editorTitle')} hint={t('settings.editorHint')} />
      <div className="flex flex-col gap-3.5">
        <SettingsSwitchRow
          anchorId="editor.spellcheck"
          label={t('settings.spellcheck')}
          hint={t('settings.spellcheckHint')}
          checked={spellcheck.enabled}
          onCheckedChange={spellcheckEnabled => changeEditor(() => ({ spellcheckEnabled }))}
        />
        {spellcheck.enabled && (
          <Field label={t('settings.spellcheckLangs')} anchorId="editor.spellcheckLangs">
            <div className="mb-1.5 flex flex-wrap gap-1">
              {SPELLCHECK_LANGUAGES.map(({ code, label }) => (
                <ToggleChip
                  key={code}
                  isChosen={spellcheck.languages.includes(code)}
                  onClick={() => toggleLanguage(code)}
                >
                  {label}
                </ToggleChip>
              ))}
            </div>
            <Hint>
              {t('settings.spellcheckDefaultHint')} {t('settings.spellcheckLangsRestart')}
            </Hint>
          </Field>
        )}
        <SpellcheckDictionary enabled={spellcheck.enabled} />
        <div>
          <SettingsSwitchRow
            anchorId="editor.typography"
            label={t('settings.typography')}
            hint={t('settings.typographyHint')}
            checked={editor.typographyEnabled}
            onCheckedChange={typographyEnabled => changeEditor(() => ({ typographyEnabled }))}
          />
          <SettingsSwitchRow
            anchorId="editor.layoutWidth"
            label={t('settings.layoutWidth')}
            hint={t('settings.layoutWidthHint')}
            checked={editor.layoutWidth === 'full'}
            onCheckedChange={isFull =>
              changeEditor(() => ({ layoutWidth: isFull ? 'full' : 'column' }))
            }
          />
        </div>
        <Field label={t('settings.codeFont')} anchorId="editor.codeFont">
          <Select
            ariaLabel={t('settings.codeFont')}
            className="max-w-80"
            value={editor.codeFontFamily ?? ''}
            options={[
              { value: '', label: t('settings.codeFontDefault') },
              ...CODE_FONTS.map(font => ({ value: `'${font}', monospace`, label: font })),
            ]}
            onChange={family => {
              // Applied at once, without waiting for the change to come back through the settings.
              applyCodeFont(family)
              // The default option is stored as undefined, which the select's value maps back onto
              // that same option.
              changeEditor(() => ({ codeFontFamily: family || undefined }))
            }}
          />
          <Hint className="mt-1.5">{t('settings.codeFontHint')}</Hint>
        </Field>
      </div>
    </>
  )
}
