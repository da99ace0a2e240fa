/*
 * Gives the English texts for a demo project about answering customers: name, goal, labels,
 * folders and items made of a title with html or a checklist. The html isn't stored as it stands
 * here. While seeding, bodyOf first deletes line breaks together with the spaces around them, then
 * swaps each [[name]] for a link to the item of that name. The indentation in the templates is
 * therefore free to follow the code, while a paragraph has to stay on one line.
 */
import type { DemoWords } from '../demo-project'

/**
 * A break inside a sentence would glue two words together: 'by' at the end of a line and 'six' at
 * the start of the next come out as 'bysix'. Titles do more than show. The seed hashes the title
 * with the project id into the item's id, so a reworded title gives a different id. It also puts
 * the title of a linked item into the link without escaping, so a title can't hold an angle
 * bracket or an ampersand. Apostrophes are curly; a straight one would end a single-quoted string.
 * [[tone]] has to match an item's name.
 */
export const english: DemoWords = {
  name: 'Support',
  goal: 'People write once and get an answer, not a ticket number',
  labels: ['Delivery', 'Money', 'For the website'],
  folders: ['Answers'],
  items: [
    {
      title: 'How we write to people',
      html: `
        <p>Imagine that you’re answering a neighbour who has guests coming and no potatoes. She needs neither “dear valued customer” nor “we apologise for any inconvenience caused”.</p>
        <ul>
          <li><p><strong>First the answer, then the reason.</strong> “We’ll be there by six. The van got stuck at the level crossing.”</p></li>
          <li><p><strong>We only promise what is up to us.</strong> Not “soon”, but “by six” or “not today any more”.</p></li>
          <li><p><strong>We say sorry once,</strong> and for something in particular.</p></li>
          <li><p><strong>We don’t argue about two hundred roubles.</strong> We give them back and ask what went wrong.</p></li>
        </ul>
        <p>There’s a simple test: read it aloud. What nobody says, nobody should write.</p>`,
    },
    {
      title: 'The wrong thing came, or a squashed one',
      html: `
        <p><strong>Allowed at once, without asking anybody:</strong> give the money back, or bring another one with the next van. The customer decides what suits them.</p>
        <h2>The answer</h2>
        <blockquote><p>Hello! The tomatoes arrived in a bad state, and that’s our fault. We’ve already returned the money; your bank will show it within two days. If you need tomatoes for the table, we’ll bring others tomorrow morning. Just tell us whether before ten suits you.</p></blockquote>
        <h2>What not to do</h2>
        <p>Don’t ask for a photo of anything under five hundred roubles. We checked: one person in two hundred cheats, and the other hundred and ninety-nine feel hurt.</p>`,
    },
    {
      title: 'The courier is late',
      html: `
        <p>We write first, as soon as we see a delay of more than fifteen minutes. A message before the call is care, a message after it is an excuse.</p>
        <h2>The answer</h2>
        <blockquote><p>Hello! Kostya is running late with your box and will be there at about 18:40 instead of 18:00. If that’s too late, we can come tomorrow at any time, or leave it with the porter. Today’s delivery is on us.</p></blockquote>`,
    },
    {
      title: 'What people wrote about this week',
      html: `
        <p>318 messages, 40 fewer than last week.</p>
        <ol>
          <li><p><strong>“Where is my courier?”</strong> 96. There’ll be fewer once the website has a map.</p></li>
          <li><p><strong>“The code doesn’t arrive”</strong> 41. Nearly all of them with one operator; Ilya is already writing to it.</p></li>
          <li><p><strong>“Can I have it without a bag?”</strong> 33. Of course! But the website doesn’t say so anywhere.</p></li>
        </ol>
        <p>And one letter just like that: “Your carrots smell of carrots. My grandson didn’t believe there was such a thing.”</p>`,
    },
    {
      title: 'A box to tick in the basket: “No bag”',
      html: `<p>Thirty-three requests in a week. An hour’s work, and joy for the whole department.</p>`,
    },
    {
      title: 'Answer Nina Pavlovna about the seedlings',
      html: `<p>She asks whether peppers will grow at a window that faces north. We don’t sell seedlings, but Anton knows the answer and promised to ring her before lunch.</p>`,
    },
    {
      title: 'Return the money for Saturday’s orders',
      checklist: [
        '+ The list from accounting',
        '+ A letter that explains it',
        'Check that everybody got their money',
      ],
    },
    {
      title: 'Our new colleague reads old letters',
      html: `<p>It’s Lera’s first day. No answering: only reading, and marking what isn’t clear. Begin with this: [[tone]].</p>`,
    },
    {
      title: 'No more “Your request has been received”',
      html: `<p>The robot’s letter made people angrier than silence. Now a person comes first, after eleven minutes on average.</p>`,
    },
  ],
}
