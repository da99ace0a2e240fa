/*
 * Draws two menus of the toolbar: one for the style of a block, one for size, letter case and the
 * rarer marks. Both read what is active from `format` and send changes to the session's view, so
 * they keep no copy of the note's state. The size is the exception: it is held as text while one
 * edits it, and goes through normalising before it reaches the note.
 */
import {
  CaseSensitive,
  Code,
  Heading,
  Heading1,
  Heading2,
  Heading3,
  type LucideIcon,
  Pilcrow,
  Quote,
  RemoveFormatting,
  Strikethrough,
} from 'lucide-react'
import { useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import { cn, Input, MenuSeparator, Popover, SectionLabel, Tip, textBehind, useT } from '../../ui'
import { execBlockquote, execHeading, execParagraph, execToggleMark } from '../commands'
import type { BlockStyle, NoteActiveFormat } from '../core/active-format'
import { goBackTo } from '../core/own-carets'
import type { EditorSession } from '../editor/editor-session'
import { normalizeNoteFontSizePx } from '../input/default-font-size'
import { applyTextCase, clearInlineFormatting, setFontSize, type TextCase } from './formatting'
import { MenuRow, MenuTrigger } from './toolbar-parts'

export interface ToolbarProps {
  session: EditorSession
  format: NoteActiveFormat
  /**
   * Shown as the size where `format` gives none.
   */
  baseFontPx: number
  /**
   * Not called here: it is handed to `setFontSize` together with the new size.
   */
  onBaseFontChange(px: number): void
}

interface StyleEntry {
  style: BlockStyle
  label: MessageKey
  icon: LucideIcon
  /**
   * Classes for the label, so that a row resembles the style it sets. Empty for plain text.
   */
  look: string
}

/**
 * The order here is the order in the menu. A new style also needs its branch in `choose`.
 */
const STYLES: readonly StyleEntry[] = [
  { style: 'paragraph', label: 'noteToolbar.paragraphNormal', icon: Pilcrow, look: '' },
  {
    style: 'h1',
    label: 'noteToolbar.heading1',
    icon: Heading1,
    look: 'font-strong text-chrome-lg',
  },
  {
    style: 'h2',
    label: 'noteToolbar.heading2',
    icon: Heading2,
    look: 'font-strong text-chrome-md',
  },
  { style: 'h3', label: 'noteToolbar.heading3', icon: Heading3, look: 'font-strong' },
  {
    style: 'blockquote',
    label: 'noteToolbar.quote',
    icon: Quote,
    look: 'border-border-strong border-l-2 pl-2',
  },
]

export function TextStyleMenu({ session: { view }, format }: ToolbarProps) {
  const t = useT()
  // Undefined when `format.block` matches no entry; the tip then says that the blocks are mixed.
  const active = STYLES.find(({ style }) => style === format.block)
  // A plain paragraph is treated like no match: the general icon, and a button that isn't lit.
  // With 'h2' the button is lit and bears the icon of that heading.
  const isSpecial = active !== undefined && active.style !== 'paragraph'
  const Icon = isSpecial ? active.icon : Heading
  const name = t('noteToolbar.textStyle')
  const choose = (style: BlockStyle) => {
    // The last branch takes whatever is left as a level 3 heading, so a style without a branch of
    // its own would end up there.
    if (style === 'paragraph') execParagraph(view)
    else if (style === 'blockquote') execBlockquote(view)
    else execHeading(view, style === 'h1' ? 1 : style === 'h2' ? 2 : 3)
  }
  return (
    <Popover
      label={name}
      tip={`${name}: ${t(active?.label ?? 'noteToolbar.blockMixed')}`}
      trigger={
        <MenuTrigger active={isSpecial}>
          <Icon aria-hidden size={16} />
        </MenuTrigger>
      }
    >
      {STYLES.map(({ style, label, icon, look }) => (
        <MenuRow
          key={style}
          icon={icon}
          current={style === format.block}
          onClick={() => choose(style)}
        >
          <span className={look}>{t(label)}</span>
        </MenuRow>
      ))}
    </Popover>
  )
}

const CASES: readonly [TextCase, MessageKey][] = [
  ['upper', 'noteToolbar.caseUpper'],
  ['lower', 'noteToolbar.caseLower'],
  ['title', 'noteToolbar.caseTitle'],
  ['sentence', 'noteToolbar.caseSentence'],
]

/**
 * Strike and code are switches and are coloured while on. Letter case and clearing are done once
 * to the text, so their rows show no state.
 */
export function TextMenu(props: ToolbarProps) {
  const { session, format } = props
  const { view } = session
  const t = useT()
  return (
    <Popover
      label={t('noteToolbar.text')}
      contentClassName="w-60"
      trigger={
        <MenuTrigger>
          <CaseSensitive aria-hidden size={18} />
        </MenuTrigger>
      }
    >
      <SectionLabel density="menu" className="px-2">
        {t('noteToolbar.size')}
      </SectionLabel>
      <FontSize {...props} />
      <MenuSeparator />
      <SectionLabel density="menu" className="px-2">
        {t('noteToolbar.textCase')}
      </SectionLabel>
      {CASES.map(([kind, label]) => (
        <MenuRow key={kind} onClick={() => applyTextCase(view, kind)}>
          {t(label)}
        </MenuRow>
      ))}
      <MenuSeparator />
      <Tip content={t('noteToolbar.strike')}>
        <MenuRow
          icon={Strikethrough}
          className={cn(format.strike && 'text-accent')}
          onClick={() => execToggleMark(view, 'strike')}
        >
          {t('noteToolbar.strikeLabel')}
        </MenuRow>
      </Tip>
      <Tip content={t('noteToolbar.mono')}>
        <MenuRow
          icon={Code}
          className={cn(format.code && 'text-accent')}
          onClick={() => execToggleMark(view, 'code')}
        >
          {t('noteToolbar.monoLabel')}
        </MenuRow>
      </Tip>
      <MenuRow icon={RemoveFormatting} onClick={() => clearInlineFormatting(view)}>
        {t('noteToolbar.clearFormat')}
      </MenuRow>
    </Popover>
  )
}

/**
 * Spread into both inputs as their `min` and `max`, and into the messages that name the range. A
 * number field still lets one type 200, so the typed text goes through `normalizeNoteFontSizePx`
 * as well.
 */
const SIZES = { min: 8, max: 96 }

// Nothing changes until the slider is let go or the number is finished.
function FontSize({ session, format, baseFontPx, onBaseFontChange }: ToolbarProps) {
  const t = useT()
  // Null means that nothing is being edited. Text rather than a number, so that a half-typed "1"
  // or an emptied field can stand while one types.
  const [pending, setPending] = useState<string | null>(null)
  // Both inputs show the pending text: with the slider drawn to 24, the field says 24 before the
  // note changes. An empty string isn't null, so `??` keeps the field empty.
  const shown = pending ?? String(format.fontSize ?? baseFontPx)
  const commit = () => {
    // Reaching the slider with Tab also ends in a key-up there, and leaving the field untouched is
    // a blur. Neither may set a size on the text.
    if (pending === null) return
    const px = normalizeNoteFontSizePx(pending)
    // Cleared even if the text gives no size: nothing is set then, and the inputs go back to the
    // size they showed before.
    setPending(null)
    if (px !== null) setFontSize(session.view, px, onBaseFontChange)
  }
  // The slider needs a number at every moment, so it stands at the base size while the text gives
  // none. It reports each step it passes; storing at pointer-up or key-up makes one change of a
  // drag from 16 to 24.
  return (
    <div className="flex items-center gap-2 px-2 py-1 text-chrome-xs text-muted">
      <input
        type="range"
        {...SIZES}
        value={normalizeNoteFontSizePx(shown) ?? baseFontPx}
        title={t('noteToolbar.fontSizeRange', SIZES)}
        aria-label={t('noteToolbar.fontSizeAria')}
        className="min-w-0 flex-1 accent-accent"
        onChange={event => setPending(event.target.value)}
        onPointerUp={commit}
        onKeyUp={commit}
      />
      <Input
        type="number"
        inputSize="sm"
        {...SIZES}
        value={shown}
        title={t('noteToolbar.fontSizeExact', SIZES)}
        aria-label={t('noteToolbar.fontSizePxAria')}
        className="w-14"
        onChange={event => setPending(event.target.value)}
        onBlur={commit}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          commit()
          goBackTo(textBehind(event.currentTarget), session.view)
        }}
      />
      px
    </div>
  )
}
