/*
 * Provides the English wording of a demo project that collects notes: advice on writing, meetings
 * and estimates, a cheat sheet and a few tasks about tidying up. There are no calls and no
 * substitutions, so what stands between the quotes is the content, apart from the escapes. Most
 * bodies are HTML, while the cheat sheet is Markdown under text. The notes refer to each other by
 * names in double brackets, [[question]], [[meeting]] and [[notes]], which no type checks.
 */
import type { DemoWords } from '../demo-project'

/**
 * The cheat sheet is full of escapes, because backticks and backslashes mean something in a
 * template string. Each backtick of the Markdown needs a backslash before it, or the string ends
 * there. Each backslash is doubled: \\d{4} comes out as \d{4}, whereas a single one would vanish
 * and leave d{4}, and \b would even turn into a backspace character. None of this would be a
 * compile error, only a wrong cheat sheet. A dollar sign directly before a brace would start a
 * substitution; the one in the row about empty lines is followed by an escaped backtick and stays
 * as it is. The first page calls [[question]] a short example and [[meeting]] a long one, so keep
 * their lengths that way.
 */
export const english: DemoWords = {
  name: 'Knowledge base',
  goal: 'Write down once what was explained three times',
  labels: ['To finish', 'To check'],
  folders: ['How to', 'Summaries'],
  items: [
    {
      title: 'How to keep notes that can be found',
      html: `
        <p>There are more than a thousand notes now, and only these habits have survived.</p>
        <ul>
          <li><p><strong>One page, one thought.</strong> Its title says what it’s about, not when it was.</p></li>
          <li><p><strong>The first line is the conclusion.</strong> A year from now it will be enough.</p></li>
          <li><p><strong>A link instead of a folder.</strong> A page has one folder, and many reasons to be remembered.</p></li>
          <li><p><strong>Write to yourself in a year,</strong> who has forgotten everything and is in a hurry.</p></li>
        </ul>
        <p>Here are examples: a short one, “[[question]]”, and a long one, “[[meeting]]”.</p>`,
    },
    {
      title: 'A meeting after which something changes',
      html: `
        <p>If it can be decided in writing, no meeting is needed. If one is, then like this.</p>
        <h2>Before</h2>
        <ul>
          <li><p>One question in the invitation. Not “discuss delivery”, but “do we deliver on Sundays”.</p></li>
          <li><p>We invite those without whom it can’t be decided. The others get the notes.</p></li>
        </ul>
        <h2>Meanwhile</h2>
        <ul>
          <li><p>For the first five minutes everybody reads in silence. That way everybody really reads.</p></li>
          <li><p>Whoever takes the notes asks: “How shall I write that down?” It’s usually then that people find out they had agreed on different things.</p></li>
        </ul>
        <h2>After</h2>
        <p>Three lines within the hour: what we decided, who does it, when we check. Without the third line the first two never happened.</p>`,
    },
    {
      title: 'How to ask a question that gets an answer',
      html: `
        <p>What you wanted to do, what you did, and what happened instead. Three sentences, and half of the answers turn up while you write.</p>`,
    },
    {
      title: 'Estimates: why it always takes twice as long',
      html: `
        <p><strong>In short:</strong> we picture ourselves doing the work, and don’t picture ourselves being interrupted.</p>
        <p>Experience doesn’t help, statistics do. Instead of “How long will this take?” ask: “How long did such things take before?” The second answer is less pleasant and nearly always closer.</p>
        <h2>Tried on myself</h2>
        <ul>
          <li><p>Moving to the new database: two weeks in theory, five in fact.</p></li>
          <li><p>The “Order again” button: a day in theory, three in fact.</p></li>
          <li><p>Painting the balcony: a weekend in theory. The balcony is still waiting.</p></li>
        </ul>
        <p>The average of twenty such things is 2.3. I’ve multiplied by it ever since, and I don’t argue.</p>`,
    },
    {
      title: 'Cheat sheet: regular expressions',
      text: `
# Regular expressions that one needs twice a year

| What to find           | Expression              |
| ---------------------- | ----------------------- |
| empty lines            | \`^\\s*$\`                |
| two blanks in a row    | \` {2,}\`                 |
| a whole word           | \`\\bword\\b\`              |
| a date like 2026-03-05 | \`\\d{4}-\\d{2}-\\d{2}\`     |
| text in “quotes”       | \`“[^”]*”\`               |

## Traps

- \`.*\` takes as much as it can. To take less, write \`.*?\`.
- \`[a-z]\` has no “é” in it. \`\\p{L}\` has every letter.
- No regular expression can check a mail address. Sending a letter is easier.
`,
    },
    {
      title: 'Write down how to release the website',
      html: `<p>Marat has explained it three times, the last time by phone from his summer house. Go through it step by step and write down what he does without thinking.</p>`,
    },
    {
      title: 'Half an hour to tidy up the notes',
      html: `<p>Three pages at a time: rename, link, or throw away. The rules are here: [[notes]].</p>`,
    },
    {
      title: 'Read the pages older than a year again',
      html: `<p>Outdated instructions are worse than none: people believe them.</p>`,
    },
  ],
}
