/*
 * Holds the fixed table of the settings' tabs, with no logic of its own. An entry's id picks its
 * view in TAB_VIEWS and ends its message key, as in settingsTab.sync, so a new tab needs its place
 * in the type, in this table, in the views and in the messages. Groups are shown in the order of
 * SETTINGS_TAB_GROUPS, and tabs inside a group in the order of the array. The small arrays spread
 * into keywords become one flat list; how they are split has no effect.
 */
import {
  Boxes,
  CalendarDays,
  CircleQuestionMark,
  Columns3,
  Database,
  Lock,
  type LucideIcon,
  Palette,
  PenLine,
  Plug,
  Power,
  RefreshCw,
  Server,
  Sparkles,
  Trash2,
} from 'lucide-react'

/**
 * The order here is the order of the headings. Each name also ends a message key: 'llm' is shown
 * through settingsGroup.llm. Without "as const" the names would widen to string, and the type
 * below would accept any text.
 */
export const SETTINGS_TAB_GROUPS = ['workspace', 'llm', 'system'] as const
/**
 * Made from the list, so a group added there is allowed here at once. Now it is 'workspace', 'llm'
 * or 'system'.
 */
export type SettingsTabGroup = (typeof SETTINGS_TAB_GROUPS)[number]

// The ids are kept on the user's machine and stand in links: they never change.
export type SettingsTab =
  | 'appearance'
  | 'editor'
  | 'spaces'
  | 'calendar'
  | 'kanban'
  | 'connection'
  | 'prompt'
  | 'capture'
  | 'protection'
  | 'sync'
  | 'mcp'
  | 'data'
  | 'trash'
  | 'help'

/**
 * The type checks the fields of an entry, but not that each id has one.
 */
export interface SettingsTabDef {
  /**
   * Serves as the React key in the tab bar too, so no two entries may share an id.
   */
  id: SettingsTab
  /**
   * Puts the tab under its heading. Tabs of one group need not stand together in the table, as the
   * tab bar filters them group by group.
   */
  group: SettingsTabGroup
  /**
   * The component itself, not a drawn element: the tab bar renders it and sets its size.
   */
  icon: LucideIcon
  // By what the search finds the tab beside its name: its sections, in small letters and both
  // languages. What names a single control stands in the table of controls.
  keywords: readonly string[]
}

// In the order shown.
export const SETTINGS_TABS: readonly SettingsTabDef[] = [
  {
    id: 'appearance',
    group: 'workspace',
    icon: Palette,
    keywords: [
      ...['тема', 'цвет', 'тёмная', 'светлая', 'шапка'],
      ...['theme', 'color', 'dark', 'light', 'header'],
      ...['проекты', 'список', 'боковая панель', 'сайдбар', 'projects', 'list', 'sidebar'],
    ],
  },
  { id: 'editor', group: 'workspace', icon: PenLine, keywords: ['редактор', 'editor'] },
  {
    id: 'spaces',
    group: 'workspace',
    icon: Boxes,
    keywords: [
      ...['спейс', 'пространство', 'корневая папка', 'граница', 'перенос', 'основной'],
      ...['space', 'workspace', 'root folder', 'boundary', 'move', 'main'],
    ],
  },
  {
    id: 'calendar',
    group: 'workspace',
    icon: CalendarDays,
    keywords: ['время', 'часы', 'time', 'hours', 'calendar'],
  },
  {
    id: 'kanban',
    group: 'workspace',
    icon: Columns3,
    keywords: [
      ...['доска', 'колонки', 'приоритеты', 'метки', 'wip', 'завершение'],
      ...['board', 'columns', 'priorities', 'labels', 'completion', 'kanban'],
    ],
  },
  {
    id: 'connection',
    group: 'llm',
    icon: Plug,
    keywords: [
      ...['провайдер', 'api', 'ключ', 'модель', 'endpoint', 'llm', 'прокси', 'история'],
      ...['provider', 'key', 'model', 'proxy', 'history'],
    ],
  },
  {
    id: 'prompt',
    group: 'llm',
    icon: Sparkles,
    keywords: [
      ...['персона', 'режимы', 'промпт', 'чат', 'llm.md'],
      ...['persona', 'modes', 'prompt', 'chat', 'assistant'],
    ],
  },
  {
    id: 'capture',
    group: 'system',
    icon: Power,
    keywords: [
      ...['хоткей', 'трей', 'автозапуск', 'захват', 'запуск'],
      ...['hotkey', 'tray', 'autostart', 'capture', 'launch', 'startup'],
    ],
  },
  {
    id: 'protection',
    group: 'system',
    icon: Lock,
    keywords: [
      ...['шифрование', 'пароль', 'замок', 'автоблокировка', 'фраза восстановления'],
      ...['encryption', 'password', 'lock', 'auto-lock', 'recovery phrase', 'protection'],
    ],
  },
  {
    id: 'sync',
    group: 'system',
    icon: RefreshCw,
    keywords: [
      ...['синк', 'устройства', 'конфликты', 'облако', 'флот', 'пароль замка'],
      ...['sync', 'devices', 'conflicts', 'cloud', 'fleet'],
    ],
  },
  {
    id: 'mcp',
    group: 'system',
    icon: Server,
    keywords: [
      ...['mcp', 'claude', 'cursor', 'code', 'доступ', 'гранты', 'аудит', 'сервер', 'интеграция'],
      ...['ассистент', 'захват', 'токен', 'извне', 'api', 'access', 'grants', 'audit', 'server'],
      ...['integration', 'assistant', 'capture', 'token', 'external'],
    ],
  },
  {
    id: 'data',
    group: 'system',
    icon: Database,
    keywords: [
      ...['экспорт', 'очистить', 'файлы', 'порог', 'export', 'clear', 'files', 'threshold', 'data'],
      ...['импорт', 'markdown', 'md', 'evernote', 'enex', 'notion', 'zip', 'перенос', 'миграция'],
      ...['import', 'transfer', 'migration'],
      ...['бэкап', 'резервное', 'восстановление', 'backup', 'restore'],
    ],
  },
  {
    id: 'trash',
    group: 'system',
    icon: Trash2,
    keywords: [
      ...['удалённые', 'удаленные', 'восстановить', 'корзина', 'мусор'],
      ...['deleted', 'restore', 'trash', 'bin'],
    ],
  },
  {
    id: 'help',
    group: 'system',
    icon: CircleQuestionMark,
    keywords: [
      ...['онбординг', 'знакомство', 'тур', 'помощь', 'горячие клавиши', 'f1'],
      ...['onboarding', 'tour', 'help', 'hotkeys', 'shortcuts'],
    ],
  },
]
