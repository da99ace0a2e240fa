/*
 * Edits the list of priority levels: their names, icons, colours and emphasis, and which of them
 * exist. The list lives in the settings; edits go through `changeLevels`, which hands `change` a
 * function of the current settings instead of a finished list. Removing and resetting first wait
 * for `mayRemovePriorities`. `LevelCard` turns its controls into patches for one level, and
 * `NameInput` holds the text while it is typed.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import {
  createPriorityLevelId,
  DEFAULT_PRIORITY_LEVELS,
  DEFAULT_PRIORITY_SETTINGS,
  normalizePrioritySettings,
  type PriorityLevel,
} from '../../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../../shared/board/priority-labels'
import { PROJECT_COLORS } from '../../../shared/projects/colors'
import { ProjectColorPicker } from '../../projects'
import {
  Button,
  DynamicIcon,
  ICON_MD,
  ICON_SM,
  IconPicker,
  Input,
  onSingleClick,
  Switch,
  Tip,
  useT,
} from '../../ui'
import { useCatchFocus } from '../catch-focus'
import type { TabProps } from '../tabs'
import { Field } from '../widgets'
import { mayRemovePriorities } from './priority-removal'

/**
 * The limit is kept by disabling the add button.
 */
const MAX_LEVELS = 10
const MAX_NAME_LENGTH = 40

export function PriorityEditor({ settings, change }: Pick<TabProps, 'settings' | 'change'>) {
  const t = useT()
  const addButton = useRef<HTMLButtonElement>(null)
  // The level added last since the editor was mounted. Its card uses this to select the suggested
  // name.
  const [addedId, setAddedId] = useState<string | null>(null)
  const catchFocus = useCatchFocus()
  const { levels } = settings.priorities ?? DEFAULT_PRIORITY_SETTINGS

  // The edit gets the levels as they are when the change is applied. The `levels` of this render
  // may be outdated after an await, and writing them back would undo what happened meanwhile. With
  // no priorities stored, the edit starts from the defaults and the whole resulting list is saved.
  function changeLevels(edit: (now: PriorityLevel[]) => PriorityLevel[]) {
    change(({ priorities = DEFAULT_PRIORITY_SETTINGS }) => ({
      priorities: { levels: edit(priorities.levels) },
    }))
  }

  function add() {
    // Made outside the edit, because `setAddedId` needs the same id that goes into the list.
    const id = createPriorityLevelId()
    // With 4 levels the new one is named with number 5 and takes the colour at index 4. The
    // remainder starts the palette again once it is used up, so the index stays in range as long
    // as the palette isn't empty.
    changeLevels(now => [
      ...now,
      {
        id,
        label: t('prioritySettings.newLevelLabel', { number: now.length + 1 }),
        color: PROJECT_COLORS[now.length % PROJECT_COLORS.length]!,
        icon: 'SignalMedium',
        emphasis: false,
      },
    ])
    setAddedId(id)
  }

  async function remove(level: PriorityLevel) {
    // The level goes as a list of one, since the same question serves `reset`. A refusal leaves
    // everything as it is.
    if (!(await mayRemovePriorities([level]))) return
    // Another one may have gone meanwhile: one level stays.
    changeLevels(now => (now.length > 1 ? now.filter(({ id }) => id !== level.id) : now))
    // The pressed button disappears together with its card, so the add button is offered as the
    // next place for the focus. It is passed as a function, so the ref is read when that is
    // called.
    catchFocus(() => addButton.current)
  }

  // Asks only about levels that the defaults don't have. If the defaults are a, b and c, and the
  // list is a and x, the question is about x. The changes made to a are lost as well, but they
  // aren't part of the question.
  async function reset() {
    const kept = new Set(DEFAULT_PRIORITY_LEVELS.map(({ id }) => id))
    if (!(await mayRemovePriorities(levels.filter(({ id }) => !kept.has(id))))) return
    // Replaces the list whatever it holds by now, including edits made while the question was
    // open.
    changeLevels(() => normalizePrioritySettings(DEFAULT_PRIORITY_SETTINGS).levels)
  }

  return (
    <div className="flex flex-col gap-2">
      {levels.map((level, index) => (
        <LevelCard
          key={level.id}
          level={level}
          number={index + 1}
          isNew={level.id === addedId}
          onChange={patch =>
            changeLevels(now =>
              now.map(each => (each.id === level.id ? { ...each, ...patch } : each)),
            )
          }
          onRemove={levels.length > 1 ? () => void remove(level) : null}
        />
      ))}
      <div className="flex gap-2">
        <Button
          ref={addButton}
          variant="outline"
          size="sm"
          className="px-2.5 text-chrome-sm"
          disabled={levels.length >= MAX_LEVELS}
          onClick={onSingleClick(add)}
        >
          <Plus aria-hidden size={ICON_SM} />
          {t('prioritySettings.addLevel')}
        </Button>
        <Button
          variant="text"
          size="sm"
          className="px-2.5 text-chrome-sm"
          onClick={() => void reset()}
        >
          {t('prioritySettings.resetDefaults')}
        </Button>
      </div>
    </div>
  )
}

interface LevelCardProps {
  level: PriorityLevel
  /**
   * The position counted from 1, not an id: it shifts when a level above is removed.
   */
  number: number
  // Just made: it gets its name first.
  isNew: boolean
  /**
   * Takes only the changed fields. The editor merges them into the level with this id, and if that
   * level is gone by then, the list stays as it was.
   */
  onChange(patch: Partial<PriorityLevel>): void
  // Null: it is the last one.
  onRemove: (() => void) | null
}

/**
 * Holds no state: what it shows comes from `level`, so a control changes its look only after the
 * patch has gone through the settings. A level without `emphasis` counts as not emphasized.
 */
function LevelCard({ level, number, isNew, onChange, onRemove }: LevelCardProps) {
  const t = useT()
  const { icon, color } = level
  const title = t('prioritySettings.level', { number })
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div
      role="group"
      aria-label={title}
      className="setting-card border-l-3 px-3 py-2"
      style={{ borderLeftColor: color }}
    >
      <div className="mb-1.5 flex items-center gap-1.5 text-chrome-xs text-muted">
        {icon && <DynamicIcon aria-hidden name={icon} size={ICON_MD} color={color} />}
        <span className="flex-1">{title}</span>
        <Tip content={t('prioritySettings.removeLevel')} wrapDisabled={!onRemove}>
          <Button
            size="xs"
            aria-label={t('prioritySettings.removeLevel')}
            disabled={!onRemove}
            onClick={onRemove ?? undefined}
          >
            <Trash2 aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
      </div>
      <div className="flex flex-wrap gap-x-4 gap-y-2">
        <div className="min-w-44 flex-1">
          <Field label={t('prioritySettings.nameLabel')}>
            <NameInput level={level} isNew={isNew} onChange={label => onChange({ label })} />
          </Field>
        </div>
        <Field label={t('prioritySettings.iconLabel')}>
          <IconPicker
            size="sm"
            value={icon}
            color={color}
            label={t('prioritySettings.iconLabel')}
            onChange={name => onChange({ icon: name })}
          />
        </Field>
        <Field label={t('prioritySettings.colorLabel')}>
          <div className="flex min-h-8 items-center">
            <ProjectColorPicker
              compact
              value={color}
              onChange={next => onChange({ color: next })}
            />
          </div>
        </Field>
      </div>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is an input */}
      <label className="mt-2 flex items-center justify-between gap-3 text-chrome-sm">
        {t('prioritySettings.emphasisLabel')}
        <Switch
          aria-label={t('prioritySettings.emphasisAria')}
          checked={level.emphasis ?? false}
          onCheckedChange={emphasis => onChange({ emphasis })}
        />
      </label>
    </div>
  )
}

// A usual name shows in the language of the window. While it is typed it stands as typed.
function NameInput({
  level,
  isNew,
  onChange,
}: Pick<LevelCardProps, 'level' | 'isNew'> & { onChange(label: string): void }) {
  const t = useT()
  // Null while nobody types, and then the name comes from the level. Without this copy, a text
  // that matches a usual name could turn into its translation under the cursor.
  const [typed, setTyped] = useState<string | null>(null)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // The suggested name is selected as a whole, so typing replaces it. The effect depends on
    // `isNew` alone, so later edits of the name don't select it again.
    if (isNew) field.current?.select()
  }, [isNew])
  return (
    <Input
      ref={field}
      aria-label={t('prioritySettings.nameLabel')}
      aria-invalid={level.label.trim() === '' || undefined}
      maxLength={MAX_NAME_LENGTH}
      value={typed ?? localizedPriorityLevelLabel(level, t)}
      onChange={event => {
        setTyped(event.target.value)
        // Each keystroke is reported, so leaving the field has nothing left to save and only drops
        // the local copy. An empty name is reported too, and the field is marked as invalid while
        // it is empty or only spaces.
        onChange(event.target.value)
      }}
      onBlur={() => setTyped(null)}
    />
  )
}
