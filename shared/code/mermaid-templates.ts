// Diagrams to begin with, in the order of the menus that offer them. Their names are those of
// the notation, the same in both languages.

import type { Locale } from '../settings/record'

/**
 * One starting diagram as plain data. Both texts are complete sources in themselves, not a pattern
 * with words to fill in, so a change to the structure of one has to be made by hand in the other.
 */
export interface MermaidTemplate {
  /**
   * Differs for each entry of the catalog, though nothing checks this. It need not match the
   * keyword of the notation: "er" stands for a source that opens with erDiagram.
   */
  id: string
  /**
   * There is one label for both languages, so templateSource has no part in choosing it.
   */
  label: string
  /**
   * The text that is used unless English is both asked for and present, so it may not be left out.
   * Mermaid reads it as it stands, line breaks and leading spaces included.
   */
  source: string
  // Absent: it names nothing in Russian.
  english?: string
}

/**
 * The indentation inside the backticks is part of each diagram. In the mindmap it alone makes the
 * tree: "Benefit" hangs under "Goals" because it stands two spaces deeper, so indenting these
 * lines to match the code around them could change the result. Other values hang together too. In
 * the gantt chart "analysis" runs 7 days from 2025-01-13, "mvp" follows from 2025-01-20 for 14
 * days, and the release falls on 2025-02-03; renaming an id breaks its "after". In the quadrant
 * chart [0.3, 0.8] lies at the upper left, which is quadrant-2, "Do now".
 */
export const MERMAID_TEMPLATE_CATALOG: readonly MermaidTemplate[] = [
  {
    id: 'flowchart',
    label: 'Flowchart',
    source: `flowchart TD
  start([Начало]) --> step[Собрать данные]
  step --> check{Всё верно?}
  check -->|Да| save[Сохранить]
  check -->|Нет| finish([Конец])
  save --> finish`,
    english: `flowchart TD
  start([Start]) --> step[Collect the data]
  step --> check{All correct?}
  check -->|Yes| save[Save]
  check -->|No| finish([End])
  save --> finish`,
  },
  {
    id: 'sequence',
    label: 'Sequence',
    source: `sequenceDiagram
  actor user as Пользователь
  participant app as Приложение
  participant server as Сервер
  user->>app: Открывает экран
  app->>server: GET /данные
  server-->>app: 200 OK
  app-->>user: Показывает данные`,
    english: `sequenceDiagram
  actor user as User
  participant app as App
  participant server as Server
  user->>app: Opens the screen
  app->>server: GET /data
  server-->>app: 200 OK
  app-->>user: Shows the data`,
  },
  {
    id: 'gantt',
    label: 'Gantt',
    source: `gantt
  title План проекта
  dateFormat YYYY-MM-DD
  axisFormat %d.%m
  section Анализ
    Требования :analysis, 2025-01-13, 7d
  section Разработка
    MVP :mvp, after analysis, 14d
  section Выпуск
    Релиз :milestone, after mvp, 0d`,
    english: `gantt
  title Project plan
  dateFormat YYYY-MM-DD
  axisFormat %d.%m
  section Analysis
    Requirements :analysis, 2025-01-13, 7d
  section Development
    MVP :mvp, after analysis, 14d
  section Release
    Release :milestone, after mvp, 0d`,
  },
  {
    id: 'mindmap',
    label: 'Mindmap',
    source: `mindmap
  root((Проект))
    Цели
      Польза
      Сроки
    Команда
      Роли
      Встречи
    Риски
      Бюджет
      Зависимости`,
    english: `mindmap
  root((Project))
    Goals
      Benefit
      Deadlines
    Team
      Roles
      Meetings
    Risks
      Budget
      Dependencies`,
  },
  {
    id: 'er',
    label: 'ERD',
    source: `erDiagram
  CUSTOMER ||--o{ ORDER : "оформляет"
  ORDER ||--|{ ORDER_ITEM : "содержит"
  PRODUCT ||--o{ ORDER_ITEM : "входит в"
  CUSTOMER {
    int id PK
    string name
    string email
  }
  ORDER {
    int id PK
    date created_at
  }`,
    english: `erDiagram
  CUSTOMER ||--o{ ORDER : "places"
  ORDER ||--|{ ORDER_ITEM : "contains"
  PRODUCT ||--o{ ORDER_ITEM : "is part of"
  CUSTOMER {
    int id PK
    string name
    string email
  }
  ORDER {
    int id PK
    date created_at
  }`,
  },
  {
    id: 'state',
    label: 'State',
    source: `stateDiagram-v2
  [*] --> Draft
  Draft --> Review: на проверку
  Review --> Draft: правки
  Review --> Approved: согласовано
  Approved --> Published: публикация
  Published --> [*]`,
    english: `stateDiagram-v2
  [*] --> Draft
  Draft --> Review: for review
  Review --> Draft: corrections
  Review --> Approved: agreed
  Approved --> Published: publication
  Published --> [*]`,
  },
  {
    id: 'class',
    label: 'Class',
    source: `classDiagram
  class User {
    +int id
    +string name
    +login()
    +logout()
  }
  class Admin {
    +block(user)
  }
  User <|-- Admin
  User "1" --> "*" Order : заказы`,
    english: `classDiagram
  class User {
    +int id
    +string name
    +login()
    +logout()
  }
  class Admin {
    +block(user)
  }
  User <|-- Admin
  User "1" --> "*" Order : orders`,
  },
  {
    id: 'pie',
    label: 'Pie',
    source: `pie showData
  title Рабочее время
  "Разработка" : 45
  "Встречи" : 20
  "Проверка" : 15
  "Почта" : 20`,
    english: `pie showData
  title Working hours
  "Development" : 45
  "Meetings" : 20
  "Review" : 15
  "Mail" : 20`,
  },
  {
    id: 'timeline',
    label: 'Timeline',
    source: `timeline
  title План на год
  1 квартал : Прототип
  2 квартал : Первая версия
  3 квартал : Отзывы
  4 квартал : Выпуск`,
    english: `timeline
  title Plan for the year
  Quarter 1 : Prototype
  Quarter 2 : First version
  Quarter 3 : Feedback
  Quarter 4 : Release`,
  },
  {
    id: 'journey',
    label: 'Journey',
    source: `journey
  title Путь покупателя
  section Выбор
    Поиск товара: 4: Покупатель
    Сравнение: 3: Покупатель
  section Покупка
    Оплата: 2: Покупатель
    Доставка: 5: Покупатель, Курьер`,
    english: `journey
  title The way of a customer
  section Choice
    Search: 4: Customer
    Comparison: 3: Customer
  section Purchase
    Payment: 2: Customer
    Delivery: 5: Customer, Courier`,
  },
  {
    id: 'git',
    label: 'Git',
    source: `gitGraph
  commit id: "начало"
  commit id: "каркас"
  branch develop
  commit id: "функция"
  checkout main
  commit id: "hotfix"
  merge develop`,
    english: `gitGraph
  commit id: "start"
  commit id: "framework"
  branch develop
  commit id: "feature"
  checkout main
  commit id: "hotfix"
  merge develop`,
  },
  {
    id: 'quadrant',
    label: 'Quadrant',
    source: `quadrantChart
  title Что сделать сначала
  x-axis "Легко" --> "Трудно"
  y-axis "Мало пользы" --> "Много пользы"
  quadrant-1 Планировать
  quadrant-2 Сразу
  quadrant-3 При случае
  quadrant-4 Отложить
  "Поиск": [0.3, 0.8]
  "Экспорт": [0.7, 0.6]
  "Темы": [0.4, 0.25]`,
    english: `quadrantChart
  title What to do first
  x-axis "Easy" --> "Hard"
  y-axis "Little use" --> "Much use"
  quadrant-1 Plan
  quadrant-2 Do now
  quadrant-3 Some day
  quadrant-4 Put off
  "Search": [0.3, 0.8]
  "Export": [0.7, 0.6]
  "Themes": [0.4, 0.25]`,
  },
]

/**
 * Takes the template itself, not its id, so there is no failed lookup to handle. For the state
 * diagram, 'en' gives the edge "for review" and another locale gives "на проверку". The template
 * is only read, and the text comes back unchanged, without trimming or a closing line break.
 */
export function templateSource({ source, english }: MermaidTemplate, locale: Locale): string {
  // A template without an English text falls back to its source even for 'en', so a caller gets a
  // string in every case. An empty English text counts as absent too, since the test is for truth
  // and not for undefined.
  return locale === 'en' && english ? english : source
}
