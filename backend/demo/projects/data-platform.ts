/*
 * Describes one demo project as data: its look, label colours, folders, pages, code and tasks,
 * with the English words attached under english. seedProject turns it into rows, and the fields
 * refer to one another by plain strings. A folder has to repeat a name from folders, or the item
 * lands outside them; a label on a task has to repeat a key of labels, or it finds no colour;
 * [[order]] and [[sql]] have to match a name in items, or seeding throws.
 */
import type { DemoProject } from '../demo-project'
import { english } from '../english/data-platform'

/**
 * Days count from the moment of seeding, and isWork pushes them off weekends: seeded on a
 * Thursday, day 3 would be a Sunday and becomes Monday. A time turns the day into an appointment
 * instead of a due date. The SQL keeps its line breaks when stored. Its LEFT JOIN keeps newcomers
 * without a second order in time, and count(second.customer_id) skips their nulls: 100 newcomers
 * of whom 38 returned give 38.0. Orders not yet delivered are filtered out before numbering, which
 * agrees with the definition on the first page.
 */
export const dataPlatform: DemoProject = {
  id: 'data-platform',
  name: 'Данные и отчёты',
  goal: 'Одна цифра — один ответ, кто бы ни спросил',
  color: '#3b82f6',
  icon: 'BarChart3',
  isWork: true,
  labels: { Отчёт: '#3b82f6', Качество: '#f97316', Вопрос: '#8b5cf6' },
  folders: ['Определения', 'Запросы'],
  english,
  items: [
    {
      kind: 'page',
      title: 'Что мы называем заказом',
      name: 'order',
      folder: 'Определения',
      html: `
        <p>До этой страницы в компании было три числа заказов за вчера, и все три были верными.</p>
        <ul>
          <li><p><strong>Оформлен</strong> — человек нажал «Оплатить». Интересно тем, кто делает сайт.</p></li>
          <li><p><strong>Оплачен</strong> — банк подтвердил. Интересно бухгалтерии.</p></li>
          <li><p><strong>Доставлен</strong> — курьер вручил коробку, и её не вернули в тот же день. <strong>Это и есть заказ</strong>, если не сказано иначе.</p></li>
        </ul>
        <p>В отчёте рядом с числом всегда стоит слово. «Заказов 1 204» — плохо, «доставлено 1 204» — хорошо.</p>`,
    },
    {
      kind: 'code',
      title: 'Кто вернулся за вторым заказом',
      name: 'sql',
      folder: 'Запросы',
      language: 'sql',
      text: `
-- Доля новых покупателей, которые сделали второй заказ за 30 дней.
-- Последний месяц неполон: тем, кто пришёл вчера, ещё рано возвращаться.
WITH numbered AS (
  SELECT
    customer_id,
    delivered_at,
    row_number() OVER (PARTITION BY customer_id ORDER BY delivered_at) AS number
  FROM orders
  WHERE delivered_at IS NOT NULL
)
SELECT
  date_trunc('month', first.delivered_at) AS month,
  count(*)                                AS newcomers,
  round(100.0 * count(second.customer_id) / count(*), 1) AS returned_percent
FROM numbered AS first
LEFT JOIN numbered AS second
  ON second.customer_id = first.customer_id
 AND second.number = 2
 AND second.delivered_at < first.delivered_at + interval '30 days'
WHERE first.number = 1
GROUP BY month
ORDER BY month;
`,
    },
    {
      kind: 'page',
      title: 'Возвращаются те, кому положили записку',
      html: `
        <p>Фермер Антон третий месяц кладёт в коробки листок: что это за сорт и как его варить. От руки, на четвертушке бумаги.</p>
        <p>Из получивших листок за вторым заказом вернулись <strong>38 %</strong>, из остальных — <strong>24 %</strong>. Запрос тот же, что всегда: [[sql]].</p>
        <h2>Почему пока не радуемся</h2>
        <ul>
          <li><p>Антон растёт рядом с городом, его коробки свежее. Дело может быть в помидорах, а не в бумаге.</p></li>
          <li><p>Людей всего 310. Разница похожа на настоящую, но поручиться нельзя.</p></li>
        </ul>
        <h2>Как узнать наверняка</h2>
        <p>Четыре фермы, две недели, листок в каждую вторую коробку. Стоит это 900 рублей, из них 600 — ручки.</p>`,
    },
    {
      kind: 'task',
      title: 'Листок в каждую вторую коробку',
      column: 'doing',
      priority: 'high',
      labels: ['Вопрос'],
      day: 0,
      lastDay: 10,
      checklist: [
        '+ Договориться с четырьмя фермами',
        '+ Отмечать коробки с листком',
        'Не подглядывать в цифры до конца',
      ],
    },
    {
      kind: 'task',
      title: 'Отчёт за неделю на одну страницу',
      column: 'todo',
      labels: ['Отчёт'],
      day: 3,
      html: `<p>Сейчас их четырнадцать, читают первую. Пять чисел, каждое со стрелкой и одним предложением о том, почему изменилось. Заказ считаем так: [[order]].</p>`,
    },
    {
      kind: 'task',
      title: 'В отчётах Самара на час впереди',
      column: 'todo',
      labels: ['Качество'],
      html: `<p>Ночные заказы попадают в соседний день. Хранить время одно для всех, переводить только на экране.</p>`,
    },
    {
      kind: 'task',
      title: 'Аня показывает цифры недели',
      column: 'todo',
      day: 2,
      time: ['15:00', '15:30'],
      repeats: 'weekly',
      html: `<p>Приносим вопросы, а не мнения.</p>`,
    },
    {
      kind: 'task',
      title: 'Удалить отчёты, которые никто не открывал год',
      column: 'done',
      labels: ['Отчёт'],
      day: -6,
      html: `<p>Удалили 61 из 94. Спросили об одном, и то из вежливости.</p>`,
    },
  ],
}
