// Diagrams to begin with, in the order of the menus that offer them. Their names are those of
// the notation, the same in both languages.

export interface MermaidTemplate {
  id: string
  label: string
  source: string
}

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
  },
]
