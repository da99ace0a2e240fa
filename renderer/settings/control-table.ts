/*
 * Lists the settings controls that can be found by search, as plain data with no logic. An entry
 * ties an anchor id to the tab that holds the control, the message key of its label and extra
 * search words. The entries stand grouped by tab, appearance first, then editor and calendar. A
 * control that is added to a tab needs an entry here to be found as well.
 */
import type { MessageKey } from '../../shared/messages'
import type { SettingsTab } from './tab-table'

/**
 * The id has to be unique and the same as the anchor in the tab, or a search hit would lead
 * astray. In this table it starts with the name of its tab, as editor.codeFont does.
 */
export interface SettingsControlDef {
  // Also the anchor that marks the control in its tab.
  id: string
  /**
   * Has to be the tab in which the control is drawn, since its anchor is there.
   */
  tab: SettingsTab
  /**
   * A key rather than a text, so that the label can follow the chosen language.
   */
  labelKey: MessageKey
  /**
   * In lower case, with Russian and English side by side whatever language is chosen. Words with ё
   * also stand with е, as вперёд and вперед do. A word may serve several controls: язык is in both
   * appearance.language and editor.spellcheckLangs.
   */
  keywords: readonly string[]
}

// The single controls that the search finds, in the order shown.
export const SETTINGS_CONTROLS: readonly SettingsControlDef[] = [
  {
    id: 'appearance.language',
    tab: 'appearance',
    labelKey: 'settings.appearanceLanguage',
    keywords: ['язык', 'локаль', 'русский', 'английский', 'language', 'locale', 'english'],
  },
  {
    id: 'appearance.navButtons',
    tab: 'appearance',
    labelKey: 'settings.appearanceNavButtons',
    keywords: [
      ...['навигация', 'назад', 'вперёд', 'вперед', 'кнопки', 'история'],
      ...['navigation', 'back', 'forward', 'buttons'],
    ],
  },
  {
    id: 'appearance.uiZoom',
    tab: 'appearance',
    labelKey: 'settings.uiZoom',
    keywords: ['масштаб', 'увеличить', 'уменьшить', 'размер', 'zoom', 'scale'],
  },
  {
    id: 'appearance.showArchive',
    tab: 'appearance',
    labelKey: 'settings.sidebarShowArchive',
    keywords: ['архив', 'архивные', 'archive', 'archived'],
  },
  {
    id: 'appearance.showRecent',
    tab: 'appearance',
    labelKey: 'settings.sidebarShowRecent',
    keywords: ['недавнее', 'последние', 'recent'],
  },
  {
    id: 'editor.spellcheck',
    tab: 'editor',
    labelKey: 'settings.spellcheck',
    keywords: ['орфография', 'правописание', 'опечатки', 'spelling', 'spellcheck', 'typos'],
  },
  {
    id: 'editor.spellcheckLangs',
    tab: 'editor',
    labelKey: 'settings.spellcheckLangs',
    keywords: ['язык', 'языки', 'словари', 'languages', 'dictionaries'],
  },
  {
    id: 'editor.typography',
    tab: 'editor',
    labelKey: 'settings.typography',
    keywords: [
      ...['типографика', 'кавычки', 'ёлочки', 'елочки', 'тире', 'многоточие'],
      ...['typography', 'quotes', 'dash', 'ellipsis'],
    ],
  },
  {
    id: 'editor.layoutWidth',
    tab: 'editor',
    labelKey: 'settings.layoutWidth',
    keywords: [
      ...['ширина', 'колонка', 'во всю ширину', 'широкая'],
      ...['width', 'column', 'full', 'wide', 'layout'],
    ],
  },
  {
    id: 'editor.codeFont',
    tab: 'editor',
    labelKey: 'settings.codeFont',
    keywords: ['шрифт', 'моноширинный', 'код', 'font', 'monospace', 'code'],
  },
  {
    id: 'calendar.workDayStart',
    tab: 'calendar',
    labelKey: 'settings.workDayStart',
    keywords: ['рабочий день', 'начало', 'work day', 'start'],
  },
  {
    id: 'calendar.workDayEnd',
    tab: 'calendar',
    labelKey: 'settings.workDayEnd',
    keywords: ['рабочий день', 'конец', 'окончание', 'work day', 'end'],
  },
  {
    id: 'calendar.weekendMode',
    tab: 'calendar',
    labelKey: 'settings.weekendMode',
    keywords: ['выходные', 'weekend', 'weekends'],
  },
  {
    id: 'calendar.weekendDays',
    tab: 'calendar',
    labelKey: 'settings.weekendDays',
    keywords: ['выходные', 'суббота', 'воскресенье', 'weekend', 'saturday', 'sunday'],
  },
  {
    id: 'calendar.notify',
    tab: 'calendar',
    labelKey: 'settings.notifyOnEvent',
    keywords: [
      ...['уведомления', 'уведомление', 'напоминание', 'напоминания'],
      ...['notifications', 'notification', 'reminder'],
    ],
  },
  {
    id: 'calendar.notifyLead',
    tab: 'calendar',
    labelKey: 'settings.notifyLead',
    keywords: ['заранее', 'за сколько', 'предупредить', 'advance', 'lead time'],
  },
]
