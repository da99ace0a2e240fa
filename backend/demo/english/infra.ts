/*
 * Contains the English wording of a demo project about running servers: what to do in an outage, a
 * script, a review of a past failure and the tasks that follow from it. The calls to code and
 * callout are evaluated once, when the module loads, and their results land inside the HTML of the
 * first page. That page sends the reader to the clean-up script by the name [[clean]], which is
 * ordinary text to the compiler. The boxes have only names and texts, no places on a grid and no
 * arrows.
 */
import { callout, code } from '../blocks'
import type { DemoWords } from '../demo-project'

/**
 * The review and the tasks share their numbers: 11:20 to 12:00 makes the forty minutes of its
 * title, and the alarm after four minutes comes back as a task. In the script free_mb must print a
 * bare number, because (( after < 5000 )) does arithmetic with it; tail drops the heading of df
 * and tr the blanks. With 4,800 MB left it prints both figures, then the warning, and ends with 1,
 * so a caller can tell. -mtime +7 counts whole days: a log of seven and a half days stays, one of
 * eight goes. A dollar sign before a brace would have to be escaped in this string.
 */
export const english: DemoWords = {
  name: 'Servers',
  goal: 'At night only the alarm clock rings',
  labels: ['Reliability', 'Costs', 'Outage'],
  folders: ['What to do if', 'Reviews'],
  items: [
    {
      title: 'If the website doesn’t open',
      html: `
        <p>Read this in order and skip nothing. At three in the morning your head works worse than you think.</p>
        <ol>
          <li><p>Write to the common chat: “I see it, I’m on it.” That one sentence saves you ten calls.</p></li>
          <li><p>Open the website on a phone without Wi-Fi. If it opens, it’s the office network, and you can breathe again.</p></li>
          <li><p>Look what was released in the last hour. If anything was, take it back and find out later.</p></li>
          <li><p>Check the free space on the database’s disk: <code>df -h /var/lib/postgresql</code>. Below 5% run [[clean]].</p></li>
          <li><p>If twenty minutes have gone by without a cause, ring Marat. He asked to be woken.</p></li>
        </ol>
        <p>Taking a release back is one line, so that nobody has to remember it:</p>
        ${code('bash', 'deploy rollback --site lukoshko --to previous')}
        ${callout('info', '<p>Once everything works, write down the time and what helped. The review can wait until morning.</p>')}`,
    },
    {
      title: 'Free space on the database’s disk',
      text: `
#!/usr/bin/env bash
# Deletes old logs and shows how much space was gained.
# Doesn't touch any data: can be run at any time.
set -euo pipefail

disk=/var/lib/postgresql
logs=/var/log/postgresql
free_mb() { df --output=avail -m "$disk" | tail -1 | tr -d ' '; }

before=$(free_mb)
find "$logs" -name '*.log' -mtime +7 -print -delete
after=$(free_mb)

echo "Free before: $before MB, now: $after MB"
if (( after < 5000 )); then
  echo 'That is too little. Ring Marat.' >&2
  exit 1
fi
`,
    },
    {
      title: 'Review: forty minutes without payments',
      html: `
        <p>On Saturday from 11:20 to 12:00 no payment went through. We lost 212 orders; 87 people came back by themselves.</p>
        <h2>What happened</h2>
        <p>The certificate that signs our requests to the bank had expired. The reminder went to somebody who left in March.</p>
        <h2>Why we noticed so late</h2>
        <p>We were watching whether the website answers. It did, and faster than usual: without payments it had nothing to do.</p>
        <h2>What we change</h2>
        <ul>
          <li><p>We watch the number of payments, not only the answers. Four minutes without a single one during the day is an alarm.</p></li>
          <li><p>Reminders go to a common mailbox, not to a person.</p></li>
          <li><p>All dates stand in one table, and whoever is on duty reads it once a month.</p></li>
        </ul>
        <p>We look for nobody to blame: each of us would have done the same, knowing the same.</p>`,
    },
    {
      title: 'What runs where',
      boxes: {
        net: 'Customers',
        proxy: 'Front server',
        one: 'Website, first',
        two: 'Website, second',
        db: 'Database',
        copy: 'Copy',
      },
    },
    {
      title: 'An alarm after four minutes without payments',
      checklist: [
        '+ Count payments by the minute',
        'Wake nobody at night: after one there are none anyway',
        'Try it by switching off the test bank',
      ],
    },
    {
      title: 'Restore the database from its copy, for real',
      html: `<p>A copy that was never restored is a hope, not a copy. We take an empty server, start a watch, and write down each step.</p>`,
    },
    {
      title: 'Switch off the test servers at night',
      html: `<p>Six machines work round the clock; we need them ten hours on weekdays. That saves 31 thousand a month for one evening’s work.</p>`,
    },
    {
      title: 'Look through the dates of certificates and domains',
      html: `<p>Five minutes. Whatever expires within forty days is renewed at once.</p>`,
    },
    {
      title: 'A second server for the website',
      html: `<p>We tested it simply: pulled the plug of the first one in the middle of the day. Nobody noticed.</p>`,
    },
  ],
}
