/*
 * Renders one assistant mode as a card whose fields edit it in place. Each change goes as a small
 * patch through the shared modes store, which saves after a delay; leaving a field, flipping the
 * switch or pressing the drop button saves at once. A built-in mode is reset by that button, while
 * one made by the user is deleted by it and also has a field for its icon.
 */
import { Bot, RotateCcw, Trash2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { type AssistantMode, localizeChatMode } from '../../../shared/assistant/modes'
import {
  Button,
  DynamicIcon,
  ICON_MD,
  ICON_SM,
  Input,
  onSingleClick,
  Switch,
  Textarea,
  Tip,
  useT,
} from '../../ui'
import { modes } from './assistant-config'
import { dropMode, editMode, type ModePatch } from './mode-edits'

interface ModeRowProps {
  mode: AssistantMode
  // The user has changed something of a built-in one.
  canReset: boolean
  // Just made: it stands below the others, and gets its name first.
  isNew: boolean
}

export function ModeRow({ mode, canReset, isNew }: ModeRowProps) {
  const t = useT()
  const name = useRef<HTMLInputElement>(null)
  // Runs after the render, when the ref is filled. It depends on isNew alone, so later keystrokes
  // don't select the name again.
  useEffect(() => {
    if (isNew) name.current?.select()
  }, [isNew])
  const { builtin, id } = mode
  // The built-in ones speak the user's language until he changes them.
  const { label, placeholder, promptHint } = localizeChatMode(mode, t)
  // The patch holds only the touched field and is applied to the state of that moment, not to the
  // mode of this render. So quick edits don't undo each other, and the translated texts shown in
  // the other fields aren't stored as the user's own.
  const edit = (patch: ModePatch) => modes.edit(state => editMode(state, id, patch))
  const drop = () => {
    modes.edit(state => dropMode(state, id))
    // Saved directly, because a deleted mode takes its card along, and no later blur of it can be
    // counted on.
    modes.saveSoon()
  }
  // The same press means two things: for a built-in mode it discards the user's changes, for
  // another it removes the mode itself.
  const dropTip = t(builtin ? 'assistantConfig.resetToDefaultTip' : 'assistantConfig.deleteModeTip')
  const DropIcon = builtin ? RotateCcw : Trash2
  return (
    <li className="setting-card flex flex-col gap-2 p-3" onBlur={modes.saveSoon}>
      <div className="flex items-center gap-2">
        <Switch
          aria-label={t('assistantConfig.toggleModeAria', { label })}
          checked={mode.enabled}
          onCheckedChange={enabled => {
            // The edit comes first, since saving does nothing while no change is pending.
            // Switching off a built-in mode without changes stores just { enabled: false } as its
            // override.
            edit({ enabled })
            modes.saveSoon()
          }}
        />
        {mode.iconName === 'Bot' ? (
          // Not among those that the user can choose from.
          <Bot aria-hidden size={ICON_MD} className="text-subtle" />
        ) : (
          <DynamicIcon aria-hidden name={mode.iconName} size={ICON_MD} className="text-subtle" />
        )}
        {/* Shown behind the name, but Tab leads from there to the next field: a blank would press it. */}
        {(!builtin || canReset) && (
          <Tip content={dropTip}>
            <Button
              size="sm"
              className="order-last"
              aria-label={t(
                builtin ? 'assistantConfig.resetModeAria' : 'assistantConfig.deleteModeAria',
                { label },
              )}
              // The next mode takes the place of one that goes.
              onClick={onSingleClick(drop)}
            >
              <DropIcon aria-hidden size={ICON_SM} />
            </Button>
          </Tip>
        )}
        <Input
          ref={name}
          inputSize="sm"
          aria-label={t('assistantConfig.modeNameAria', { label })}
          placeholder={t('assistantConfig.modeNamePlaceholder')}
          value={label}
          onChange={event => edit({ label: event.target.value })}
        />
      </div>
      <Input
        inputSize="sm"
        aria-label={t('assistantConfig.modePlaceholderAria', { label })}
        placeholder={t('assistantConfig.modeInputHintPlaceholder')}
        value={placeholder}
        onChange={event => edit({ placeholder: event.target.value })}
      />
      <Textarea
        rows={2}
        className="field-sizing-content max-h-60 resize-y text-chrome-xs"
        aria-label={t('assistantConfig.modeInstructionAria', { label })}
        placeholder={t('assistantConfig.modeInstructionPlaceholder')}
        value={promptHint}
        onChange={event => edit({ promptHint: event.target.value })}
      />
      {!builtin && (
        <Input
          inputSize="sm"
          aria-label={t('assistantConfig.modeIconAria', { label })}
          placeholder={t('assistantConfig.modeIconPlaceholder')}
          value={mode.iconName}
          onChange={event => edit({ iconName: event.target.value })}
        />
      )}
    </li>
  )
}
