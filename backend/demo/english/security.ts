/*
 * Holds the English words for one demo project as plain data, built once when the module loads.
 * Seeding turns to English words when uiLocale is 'en'; in any other language the project's own
 * words are written. The entries carry titles, html and checklists but no kind, date, column or
 * colour, so whatever places an item on a board or in a folder has to come from the project these
 * words belong to.
 */
import { table } from '../blocks'
import type { DemoWords } from '../demo-project'

/**
 * Nothing in an entry names the item it translates, so treat the order of the list as part of the
 * data. [[rules]] is a key, not text: the seed looks it up among the name fields of the project's
 * items and throws when none matches, so it stays as it is in every language. A checklist line
 * that starts with '+ ' is stored as done, without those two characters: the newsletter and the
 * bank begin ticked, the other two open.
 */
export const english: DemoWords = {
  name: 'Security',
  goal: 'No stolen password opens more than one door',
  labels: ['Access', 'People', 'Data'],
  folders: ['Rules'],
  items: [
    {
      title: 'Five rules that fit on a sticky note',
      html: `
        <ol>
          <li><p>A password lives in the password manager. If you know it by heart, it’s too simple.</p></li>
          <li><p>The second key is an app, not a text message.</p></li>
          <li><p>If it’s urgent, ring back yourself, by the number in the directory.</p></li>
          <li><p>Access is asked for with a task, and handed back with it.</p></li>
          <li><p>If you clicked on the wrong thing, say so at once. You’ll be thanked, not told off.</p></li>
        </ol>
        <p>The fifth rule matters more than the first four. An hour’s silence costs more than any mistake.</p>`,
    },
    {
      title: 'Somebody leaves: what to close the same day',
      html: `
        <p>The order matters: first comes what everything else could be won back with.</p>
        <ol>
          <li><p>Mail. Any password can be reset through it.</p></li>
          <li><p>The password manager, and then new shared passwords in place of those that the person saw.</p></li>
          <li><p>Servers: take the key away, and check that no spare one is left.</p></li>
          <li><p>Reminders and bills that go to that person alone. Once this cost us forty minutes without payments.</p></li>
          <li><p>The badge and the laptop. Cake is optional.</p></li>
        </ol>`,
    },
    {
      title: 'The practice letter: what the test showed',
      html: `
        <p>Forty-two colleagues got a letter, “Your holiday was not approved”, with a link to a false sign-in page.</p>
        ${table([
          ['What they did', 'People', ''],
          ['Opened the link', '19', ''],
          ['Entered their password', '7', 'among them two developers'],
          ['Told us', '11', 'Sveta was first, after four minutes'],
        ])}
        <p>We name nobody. Next time we won’t look at how many people were fooled, but at how fast the first word of it came: that is what stops a real attack.</p>`,
    },
    {
      title: 'Change the shared passwords of old accounts',
      checklist: [
        '+ The newsletter',
        '+ The bank',
        'The host of our pictures',
        'The account at the app store',
      ],
    },
    {
      title: 'Sticky notes with the rules for every monitor',
      html: `<p>The words: [[rules]]. Olya will draw them so that nobody wants to peel them off.</p>`,
    },
    {
      title: 'Who sees a customer’s address',
      html: `<p>Today everybody who can open the reports: 28 people. The courier and support need it, and only until the order is closed.</p>`,
    },
    {
      title: 'Look through who has access',
      html: `<p>We go down the list and ask of each: “If they didn’t have it, would we give it to them today?”</p>`,
    },
    {
      title: 'Into the servers by key only',
      html: `<p>There were about nine thousand guesses at the password a day. Now there’s nothing to guess.</p>`,
    },
  ],
}
