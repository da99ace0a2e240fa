/*
 * Holds a fixed catalog of icon names and answers questions about it: whether a name is known, how
 * it reads as a label, and which groups fit a search. The names are written as space-separated
 * strings and split once when the module loads. The flat list and the lookup set are derived from
 * the resulting groups, so a name added to a group string is at once accepted by the checks and
 * found by the search. Keywords only widen the search: a name that has keywords but stands in no
 * group is neither valid nor found.
 */
import type { MessageKey } from '../messages'

// Names that a stored icon may have, grouped as the picker shows them. The names are
// stored as they are spelled here.

export interface IconGroup {
  id: string
  /**
   * A message key, not text to show: whoever renders the group has to look it up.
   */
  label: MessageKey
  icons: readonly string[]
}

/**
 * Each names string is split at single spaces, so a piece that is continued on the next line must
 * end with a space. Without it the last name of one line and the first of the next would fuse into
 * one unknown name, and a doubled space would add an empty name.
 */
const groups: [id: string, label: MessageKey, names: string][] = [
  [
    'status',
    'iconPicker.status',
    'ListTodo CircleDot CircleDashed LoaderCircle Loader CircleCheck CircleCheckBig Check ' +
      'CheckCheck SquareCheck Clock Timer Hourglass Pause Play PlayCircle StopCircle Archive ' +
      'ArchiveRestore ArchiveX Ban CircleX X XCircle AlertCircle AlertTriangle Info HelpCircle ' +
      'Eye EyeOff Lock Unlock Shield ShieldCheck ShieldAlert Star Sparkles Zap Flame Target ' +
      'Crosshair Goal Trophy Medal Award BadgeCheck BadgeAlert ThumbsUp ThumbsDown',
  ],
  [
    'priority',
    'iconPicker.priority',
    'Flag FlagTriangleLeft FlagTriangleRight Signal SignalHigh SignalMedium SignalLow ' +
      'SignalZero ArrowUp ArrowDown ArrowUpDown ChevronsUp ChevronsDown TrendingUp TrendingDown ' +
      'Minus Equal Hash Percent Gauge Activity BarChart BarChart2 BarChart3 LineChart PieChart',
  ],
  [
    'arrows',
    'iconPicker.arrows',
    'ArrowLeft ArrowRight ArrowUpLeft ArrowUpRight ArrowDownLeft ArrowDownRight ChevronLeft ' +
      'ChevronRight ChevronUp ChevronDown ChevronsLeft ChevronsRight MoveRight MoveLeft MoveUp ' +
      'MoveDown CornerDownRight CornerUpLeft Undo Redo RefreshCw RotateCw Repeat Repeat1 ' +
      'Shuffle Navigation Compass MapPin Map Route Signpost',
  ],
  [
    'objects',
    'iconPicker.objects',
    'Box Package PackageOpen Package2 Layers Layers2 LayoutGrid LayoutList LayoutDashboard ' +
      'Grid2x2 Grid3x3 Component Puzzle Blocks Cuboid Database Server HardDrive Cpu MemoryStick ' +
      'Monitor Laptop Smartphone Tablet Printer Wrench Hammer Settings Settings2 ' +
      'SlidersHorizontal SlidersVertical Cog Tool Scissors Ruler PenTool Paintbrush Palette ' +
      'Brush Eraser',
  ],
  [
    'files',
    'iconPicker.files',
    'File FileText FilePlus FileMinus FileCheck FileX FileSearch FileCode FileJson FileImage ' +
      'FileVideo FileAudio Files Folder FolderOpen FolderPlus FolderKanban FolderTree ' +
      'FolderArchive Clipboard ClipboardList ClipboardCheck Book BookOpen BookMarked Notebook ' +
      'NotebookPen StickyNote ScrollText Newspaper Library',
  ],
  [
    'communication',
    'iconPicker.communication',
    'MessageCircle MessageSquare MessagesSquare Mail MailOpen Send Reply Forward Phone ' +
      'PhoneCall Video Mic MicOff Bell BellRing BellOff AtSign Share Share2 Link Link2 Unlink ' +
      'Globe Globe2 Rss Radio Podcast Megaphone Quote',
  ],
  [
    'people',
    'iconPicker.people',
    'User Users UserPlus UserMinus UserCheck UserX UserCog Contact Contact2 Heart ' +
      'HeartHandshake Handshake Crown GraduationCap Briefcase Building Building2 Factory Store ' +
      'Home House Hotel',
  ],
  [
    'nature',
    'iconPicker.nature',
    'Sun Moon Cloud CloudRain CloudSnow CloudLightning CloudSun CloudMoon Umbrella Snowflake ' +
      'Wind Droplet Droplets Waves Mountain MountainSnow Trees TreePine Leaf Flower Flower2 ' +
      'Sprout Bug Bird Fish Cat Dog Rabbit',
  ],
  [
    'symbols',
    'iconPicker.symbols',
    'Circle Square Triangle Diamond Hexagon Octagon Pentagon Asterisk Plus PlusCircle ' +
      'MinusCircle Divide Infinity Pi Sigma Binary Code Code2 Braces Terminal Command Option ' +
      'Power Plug Battery BatteryFull BatteryLow Wifi WifiOff Bluetooth QrCode Barcode ' +
      'Fingerprint Key KeyRound',
  ],
  [
    'commerce',
    'iconPicker.commerce',
    'DollarSign Euro PoundSterling RussianRuble IndianRupee JapaneseYen Bitcoin CreditCard ' +
      'Wallet Banknote Coins Receipt ShoppingCart ShoppingBag Tag Tags Ticket Gift Truck Plane ' +
      'Car Bus Train Ship Rocket Anchor',
  ],
]

/**
 * Turns each tuple into a group in the order written above, which is also the order of search
 * results.
 */
const ICON_GROUPS: readonly IconGroup[] = groups.map(([id, label, names]) => ({
  id,
  label,
  icons: names.split(' '),
}))

export const ALL_ICON_NAMES: readonly string[] = ICON_GROUPS.flatMap(group => group.icons)
/**
 * Membership is by exact spelling and case: "Star" is in the set, "star" is not. Stored names
 * depend on these spellings, so renaming an entry makes icons stored under the old name invalid.
 */
export const ICON_NAME_SET: ReadonlySet<string> = new Set(ALL_ICON_NAMES)

// Further words under which people look for an icon, in lower case.
export const ICON_KEYWORDS: Readonly<Record<string, readonly string[]>> = {
  ListTodo: ['бэклог', 'задачи', 'todo', 'список'],
  CircleCheck: ['готово', 'done', 'выполнено', 'сделано'],
  LoaderCircle: ['работа', 'progress', 'в процессе'],
  Archive: ['архив', 'archive'],
  Flag: ['приоритет', 'важно', 'priority', 'флаг'],
  SignalHigh: ['высокий', 'high'],
  SignalMedium: ['средний', 'medium'],
  SignalLow: ['низкий', 'low'],
  FolderKanban: ['проект', 'project', 'канбан'],
  Star: ['избранное', 'важное', 'star'],
  Clock: ['время', 'срок', 'time', 'deadline'],
  Zap: ['срочно', 'urgent', 'молния'],
  Target: ['цель', 'goal', 'target'],
  AlertTriangle: ['внимание', 'warning', 'риск'],
  Ban: ['запрет', 'blocked', 'стоп'],
  Pause: ['пауза', 'ожидание', 'hold'],
  Play: ['старт', 'начало', 'start'],
  Check: ['проверка', 'check', 'ok'],
  Heart: ['любимое', 'важное', 'heart'],
  Lock: ['закрыто', 'locked', 'блок'],
  Unlock: ['открыто', 'unlocked'],
  Rocket: ['запуск', 'launch', 'быстро'],
  Bug: ['баг', 'ошибка', 'bug'],
  MessageCircle: ['чат', 'chat', 'сообщение'],
  Mail: ['почта', 'email', 'письмо'],
  User: ['человек', 'person', 'исполнитель'],
  Users: ['команда', 'team', 'группа'],
  Home: ['дом', 'home', 'личное'],
  Briefcase: ['работа', 'work', 'бизнес'],
  BookOpen: ['документ', 'doc', 'чтение'],
  FileText: ['файл', 'file', 'текст'],
  Folder: ['папка', 'folder'],
  Tag: ['метка', 'tag', 'label'],
  Flame: ['горячее', 'hot', 'срочно'],
  Trophy: ['победа', 'win', 'успех'],
  Shield: ['безопасность', 'security'],
  Eye: ['просмотр', 'review'],
  Sparkles: ['новое', 'new', 'magic'],
}

/**
 * Takes the name as it is, without trimming: " Star" fails here, though normalizeIconName turns it
 * into "Star". A true answer also narrows the type to string.
 */
export function isValidIconName(name: unknown): name is string {
  return typeof name === 'string' && ICON_NAME_SET.has(name)
}

/**
 * Gives the trimmed name if the catalog has it, else undefined. Case is not mended, so "star"
 * gives undefined.
 */
export function normalizeIconName(name: unknown): string | undefined {
  // Anything but a string becomes an empty text, which is not in the set, so null, numbers and
  // blank strings all end as undefined.
  const trimmed = typeof name === 'string' ? name.trim() : ''
  return ICON_NAME_SET.has(trimmed) ? trimmed : undefined
}

// "CircleCheckBig" reads as "Circle Check Big".
export function formatIconLabel(name: string): string {
  // A space goes only where a lower-case letter meets a capital. Digits don't split: "BarChart2"
  // becomes "Bar Chart2", and "Grid2x2" stays whole.
  return name.replace(/([a-z])([A-Z])/g, '$1 $2')
}

/**
 * Looks for the query as a part of the icon's name or of one of its keywords. "работа" is in no
 * name but is a keyword of LoaderCircle and Briefcase, so the status and people groups come back
 * with one icon each.
 */
export function searchIcons(query: string): readonly IconGroup[] {
  const wanted = query.trim().toLowerCase()
  // A blank query gives the shared catalog itself, not a copy, so callers must not change it.
  if (wanted === '') return ICON_GROUPS
  // The query is in lower case by now, and so is the name it is compared with. Keywords are
  // compared as written, which is why they have to be kept in lower case. Most names have none,
  // hence the empty list.
  const fits = (name: string) =>
    name.toLowerCase().includes(wanted) ||
    (ICON_KEYWORDS[name] ?? []).some(word => word.includes(wanted))
  // Spreading makes new group objects, so filtering leaves the catalog as it is. Groups left
  // without icons are dropped, and a query that fits nothing gives an empty array.
  return ICON_GROUPS.map(group => ({ ...group, icons: group.icons.filter(fits) })).filter(
    group => group.icons.length > 0,
  )
}
