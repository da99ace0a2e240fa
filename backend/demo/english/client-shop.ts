/*
 * Holds the English wording of a demo project about building a website for a tea seller, as one
 * constant without any logic. An item has a title and, depending on what it shows, a body in HTML,
 * the texts of boxes or a checklist. The call to table runs while the object is being built, that
 * is once on import, and its result becomes part of the HTML around it. Names in double brackets,
 * such as [[voice]] and [[deal]], stand in the text as plain characters, so the compiler doesn't
 * notice a misspelt one.
 */
import { table } from '../blocks'
import type { DemoWords } from '../demo-project'

/**
 * The items carry no id, label or folder, so only title and place in the list tell them apart
 * here. Some facts are told twice and have to agree: the catalogue has 120 kinds, and 34 of 120
 * descriptions are done, which at ten an evening leaves 86, or nine evenings. The second payment
 * is due when the catalogue is shown, and the item about the bill relies on that. Use the curly
 * apostrophe in single-quoted strings, because a straight one would end the string. In boxes, \n
 * starts a new line; the keys are names, not text to show.
 */
export const english: DemoWords = {
  name: 'The tea shop',
  goal: 'In winter Elena’s tea travels to its buyers by itself',
  labels: ['Waiting', 'Texts', 'Money'],
  folders: ['Letters and meetings', 'Texts'],
  items: [
    {
      title: 'What we agreed',
      html: `
        <p><strong>Who:</strong> Elena has sold tea at the market for six years and knows a hundred and twenty kinds by their smell. Her customers ask for a website, so that they can order in winter.</p>
        <h2>What’s included</h2>
        <ul>
          <li><p>A catalogue of 120 kinds, a basket, payment, delivery in the city.</p></li>
          <li><p>A lesson: Elena adds teas and changes prices herself.</p></li>
          <li><p>A month of help after the opening.</p></li>
        </ul>
        <h2>What isn’t</h2>
        <p>Photos, advertising, social networks. We say so aloud, so that nobody feels awkward later.</p>
        <h2>Money</h2>
        ${table([
          ['Part', 'When', 'Received'],
          ['First', 'the work begins', 'yes'],
          ['Second', 'the catalogue is shown', 'no'],
          ['Third', 'the opening', 'no'],
        ])}`,
    },
    {
      title: 'The first talk with Elena',
      html: `
        <p>We talked at the counter, between customers. Nine people came by in forty minutes, and Elena asked each of them the same: <strong>“One to wake you up, or one for the evening?”</strong></p>
        <p>That is the front page. Not “Oolongs”, “Pu-erhs” and “Blends”, but two questions, after which three teas are left.</p>
        <h2>Also important</h2>
        <ul>
          <li><p>Half of them take “the same as last time”. The button to repeat an order is needed from the first day.</p></li>
          <li><p>A sample of five grams sells better than any description.</p></li>
          <li><p>Elena asks never to use the word “exclusive”.</p></li>
        </ul>`,
    },
    {
      title: 'Descriptions: what a tea sounds like',
      html: `
        <p>Two sentences. The first says what it’s like, the second when to drink it. No legends about an emperor.</p>
        <ul>
          <li><p><strong>Da Hong Pao.</strong> Baked apple and a little smoke, as from a bonfire two gardens away. For a talk that will take a while.</p></li>
          <li><p><strong>Fireweed with thyme.</strong> Hay, honey, a warm plank. For evenings when it’s too late for coffee and too early for bed.</p></li>
          <li><p><strong>Sencha.</strong> Fresh peas and the sea. Use water that you could hold a finger in, or it takes offence.</p></li>
        </ul>
        <p>34 of 120 are done. Ten an evening and no more: after that come “hints of”.</p>`,
    },
    {
      title: 'How a customer chooses a tea',
      boxes: {
        start: 'Wake up\nor wind down?',
        bold: 'Strong\nor gentle?',
        calm: 'With herbs\nor without?',
        three: 'Three teas\nto choose',
        cart: 'Basket\nand sample',
      },
    },
    {
      title: 'Show Elena the front page',
      checklist: [
        '+ Two questions and three teas',
        '+ What it looks like on a phone',
        'Take the tablet: there’s no table behind the counter',
      ],
    },
    {
      title: 'Ten descriptions of teas',
      html: `<p>Black ones today. An example and the rules: [[voice]].</p>`,
    },
    {
      title: 'The contract with the bank for payments',
      html: `<p>Elena has the papers, one statement is missing. Remind her gently, with a link where to get it in five minutes.</p>`,
    },
    {
      title: 'The bill for the second part',
      html: `<p>Send it the day after the catalogue is shown, as it says here: [[deal]].</p>`,
    },
    {
      title: 'Samples: five grams with every order',
      html: `<p>Elena chooses what to put in by what the person has bought before. On the website that should stay her work, not a rule of ours.</p>`,
    },
    {
      title: 'The name and address of the website',
      html: `<p>Of forty ideas the one won that the customers use anyway: “tea at Elena’s”.</p>`,
    },
  ],
}
