/*
 * Supplies the English wording of a demo project about reports and how to count orders. It is
 * plain data: nothing is imported but a type, so the bodies are fixed strings with no
 * substitutions. The pages lean on one another: one defines an order as a delivered one, the query
 * counts by delivery, and the page on the slips quotes results of that query through [[sql]].
 * Whoever changes the definition has to look at the other two as well.
 */
import type { DemoWords } from '../demo-project'

/**
 * The query is shown as text and nothing here runs it, yet it should stay correct SQL. The
 * condition number = 2 belongs in the join: in WHERE it would drop the newcomers who never came
 * back, and the share would always be 100. count(second.customer_id) skips the empty rows of the
 * left join, while count(*) takes all newcomers, so 12 of 50 give 24.0. The factor is 100.0 and
 * not 100, because dividing whole numbers would cut off the decimals. An order exactly 30 days
 * later no longer counts.
 */
export const english: DemoWords = {
  name: 'Data and reports',
  goal: 'One figure, one answer, whoever asks',
  labels: ['Report', 'Quality', 'Question'],
  folders: ['Definitions', 'Queries'],
  items: [
    {
      title: 'What we call an order',
      html: `
        <p>Before this page existed, the company had three numbers for yesterday’s orders, and all three were right.</p>
        <ul>
          <li><p><strong>Placed</strong>: somebody pressed “Pay”. Of interest to those who build the website.</p></li>
          <li><p><strong>Paid</strong>: the bank confirmed it. Of interest to accounting.</p></li>
          <li><p><strong>Delivered</strong>: the courier handed over the box, and it wasn’t returned the same day. <strong>This is an order</strong>, unless we say otherwise.</p></li>
        </ul>
        <p>In a report a word always stands beside the number. “1,204 orders” is bad, “1,204 delivered” is good.</p>`,
    },
    {
      title: 'Who came back for a second order',
      text: `
-- The share of new customers who ordered again within 30 days.
-- The last month isn't complete: whoever came yesterday can't be back yet.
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
      title: 'Those who find a note in the box come back',
      html: `
        <p>For three months Anton, a farmer, has been putting a slip into his boxes: which variety this is and how to cook it. By hand, on a quarter of a sheet.</p>
        <p>Of those who got a slip <strong>38%</strong> came back for a second order, of the others <strong>24%</strong>. The query is the usual one: [[sql]].</p>
        <h2>Why we aren’t celebrating yet</h2>
        <ul>
          <li><p>Anton’s farm is near the city, so his boxes are fresher. It may be the tomatoes, not the paper.</p></li>
          <li><p>There were only 310 people. The difference looks real, but nobody can swear to it.</p></li>
        </ul>
        <h2>How to find out for certain</h2>
        <p>Four farms, two weeks, a slip in every other box. It costs 900 roubles, 600 of them for pens.</p>`,
    },
    {
      title: 'A slip in every other box',
      checklist: [
        '+ Agree with four farmers',
        '+ Mark the boxes with a slip',
        'No peeking at the figures before the end',
      ],
    },
    {
      title: 'The weekly report on one page',
      html: `<p>There are fourteen now, and people read the first. Five figures, each with an arrow and one sentence on why it changed. This is how we count orders: [[order]].</p>`,
    },
    {
      title: 'In the reports Samara is an hour ahead',
      html: `<p>Orders made at night end up in the next day. Keep one time for everybody, and convert it only on the screen.</p>`,
    },
    {
      title: 'Anya shows the figures of the week',
      html: `<p>We bring questions, not opinions.</p>`,
    },
    {
      title: 'Delete reports that nobody has opened for a year',
      html: `<p>61 of 94 went. People asked about one, and only to be polite.</p>`,
    },
  ],
}
