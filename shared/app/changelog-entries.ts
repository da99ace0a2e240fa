import type { ChangelogEntry } from './changelog'

// What users notice, in their words. It stands in the entry of the version that brings it.
export const CHANGELOG: readonly ChangelogEntry[] = [
  {
    kind: 'release',
    version: '0.1.0',
    date: '2026-12-23',
    tag: { ru: 'первая версия', en: 'first version' },
    items: [
      {
        ru: '**Всё у вас.** Страницы, схемы и задачи лежат в одной папке на вашем компьютере, аккаунт не нужен. Сохранённое переживает и сбой программы, и отключение питания.',
        en: '**All of it is yours.** Pages, diagrams and tasks live in one folder on your own computer, without an account. What is saved survives a crash and a power cut.',
      },
      {
        ru: '**Пароль.** Хранилище можно зашифровать: Настройки → Защита. Если пароль забудется, доступ вернёт фраза из 12 слов.',
        en: '**A password.** The store can be encrypted: Settings → Protection. If you forget the password, a phrase of 12 words opens it.',
      },
      {
        ru: '**Синхронизация.** Несколько компьютеров держат одни и те же страницы через вашу облачную папку, WebDAV или S3. Всё там зашифровано, а ключ лежит рядом или только у вас, как решите. Новый компьютер вы впускаете сами, сверив код. Что написано на двух сразу, сходится в одной странице.',
        en: '**Sync.** Several computers keep the same pages through your own cloud folder, WebDAV or S3. Everything there is encrypted, and the key lies beside it or with you alone, as you choose. You let a new computer in yourself by comparing a code. What is written on two at once comes together in one page.',
      },
      {
        ru: '**Порядок.** Проекты собраны в спейсы, страницы в проектах — в папки. Страницы открываются во вкладках, две можно поставить рядом.',
        en: '**Order.** Projects are grouped into spaces, the pages of a project into folders. Pages open in tabs, and two can stand side by side.',
      },
      {
        ru: '**Поиск.** Одна строка находит страницы, задачи, схемы и слова внутри файлов в любом падеже, а после `>` — команды. У страницы видно, какие ссылки ведут с неё и на неё.',
        en: '**Search.** One line finds pages, tasks, diagrams and words inside files, whatever their ending, and commands after a `>`. A page shows which links lead from it and to it.',
      },
      {
        ru: '**Страницы.** Заголовки, списки, картинки, выноски, колонки и сворачиваемые секции. Меню по `/` вставляет любой блок, даже другую страницу или схему.',
        en: '**Pages.** Headings, lists, pictures, callouts, columns and sections that fold. The menu behind `/` inserts any block, even another page or a diagram.',
      },
      {
        ru: '**Версии.** Прежний вид страницы можно посмотреть, сравнить с нынешним и вернуть.',
        en: '**Versions.** What a page was like before can be looked at, compared with today and brought back.',
      },
      {
        ru: '**Таблицы.** Строки сортируются и отбираются фильтрами, под столбцами видны итоги. Таблицу можно скопировать в другую программу или сохранить в `.xlsx`.',
        en: '**Tables.** Rows can be sorted and filtered, columns show their totals. A table can be copied into another program or saved as `.xlsx`.',
      },
      {
        ru: '**Код и простые тексты.** Подсветка, сворачивание и форматирование, просмотр Markdown, HTML и Mermaid, разбор логов по уровням и времени.',
        en: '**Code and plain texts.** Highlighting, folding and formatting, previews of Markdown, HTML and Mermaid, logs filtered by level and time.',
      },
      {
        ru: '**Схемы.** Холст для рисования с палитрой готовых фигур. Ссылка на фигуре ведёт на страницу или в интернет.',
        en: '**Diagrams.** A canvas to draw on, with a palette of ready-made shapes. A link on a shape leads to a page or to the web.',
      },
      {
        ru: '**Задачи на доске.** Карточки перетаскиваются между колонками. У задачи есть срок, повтор, приоритет, метки и чек-лист.',
        en: '**Tasks on a board.** Cards are dragged from column to column. A task has a date, a repetition, a priority, labels and a checklist.',
      },
      {
        ru: '**Календарь.** Месяц, неделя и день. Задачи перетаскиваются на своё время, о начале напомнит уведомление.',
        en: '**Calendar.** Month, week and day. Tasks are dragged to their time, and a notification reminds you of the start.',
      },
      {
        ru: '**Быстрый захват.** `Ctrl+Shift+Space` открывает маленькое окно: строка, Enter — и заметка в проекте. Команда из настроек откроет его из любой программы.',
        en: '**Quick capture.** `Ctrl+Shift+Space` opens a small window: a line, Enter, and the note is in its project. A command from the settings opens it from any program.',
      },
      {
        ru: '**Файлы.** Перетащите файл на страницу или в список проектов. Документы Word и электронные таблицы превращаются в текст и таблицы страницы, а в текстовых файлах можно искать, не открывая их.',
        en: '**Files.** Drop a file on a page or on the list of projects. Word documents and spreadsheets become text and tables of a page, and text files can be searched without opening them.',
      },
      {
        ru: '**Ассистент.** Отвечает по вашим страницам и предлагает изменения, которые применяете и отменяете вы. Модель выбираете сами, можно и на своём компьютере.',
        en: '**Assistant.** It answers from your pages and proposes changes that you apply and undo. You choose the model, which can run on your own computer.',
      },
      {
        ru: '**Доступ извне.** Другие программы могут создавать страницы, а ассистенты — читать, только в проектах, которые вы отметили. По умолчанию всё выключено.',
        en: '**External access.** Other programs can create pages and assistants can read them, only in the projects that you tick. Off by default.',
      },
      {
        ru: '**Сюда и обратно.** Заметки переносятся из папок Markdown, Evernote и Notion. Страницу можно сохранить в Markdown, HTML и PDF или напечатать, а все вместе — собрать в архив, который открывает любой браузер.',
        en: '**In and out.** Notes come over from folders of Markdown, from Evernote and Notion. A page can be saved as Markdown, HTML or PDF, or printed, and all of them together as an archive that any browser opens.',
      },
      {
        ru: '**По-вашему.** Светлая и тёмная тема, русский и английский язык, масштаб интерфейса. Все сочетания клавиш — по `F1`.',
        en: '**Your way.** A light and a dark theme, Russian and English, the size of the interface. `F1` lists all keyboard shortcuts.',
      },
    ],
  },
]
