/*
 * Supplies the English words for the project that stands first in demoProjects, and so for the
 * page that a newcomer sees after seeding: pageToOpen tries the projects in that order and prefers
 * notes outside a folder. The calls to checklist, callout and table run while the module loads. By
 * the time of seeding their output is already part of the html string, so it goes through the same
 * removal of line breaks and the same replacement of [[name]] as the text around it.
 */
import { callout, checklist, table } from '../blocks'
import type { DemoWords } from '../demo-project'

/**
 * The first entry mentions [[guest]] and [[retro]], so the seed inserts those two before it,
 * though rank and time still follow the place in the list. References mustn't run in a circle: an
 * item counts as made only after everything it links to. The boxes are keyed, and give texts
 * without positions or arrows; keep the keys as they are. The line break inside one box text
 * survives, because diagrams skip the clean-up that html gets. Where an entry has both a checklist
 * and html, the first becomes the task's ticks and the second its body.
 */
export const english: DemoWords = {
  name: 'The Lukoshko website',
  goal: 'Fill a basket from the farm in two minutes, on a phone, without signing up',
  labels: ['Basket', 'Catalogue', 'Bug', 'Design'],
  folders: ['Decisions', 'Meetings'],
  items: [
    {
      title: 'How to look around this example',
      html: `
        <p>This is Vera’s workspace. She leads development at Lukoshko, which delivers food from farms; in the evenings she builds a website for a tea shop, and she has finally decided to sort out the family photos. The people and companies are made up, the order in her affairs is almost real.</p>
        <h2>Three things worth trying</h2>
        <ul>
          <li><p><strong>Follow a link.</strong> The decision “[[guest]]” grew out of the meeting “[[retro]]”. The arrow above the page leads back.</p></li>
          <li><p><strong>Open two pages side by side.</strong> Click a page in the tree while holding Ctrl: it opens to the right of this one.</p></li>
          <li><p><strong>Tidy up.</strong> Take a page in the tree and drag it into a folder or another project.</p></li>
        </ul>
        <h2>How to write here</h2>
        ${checklist([
          '+ Open this example',
          'Tick this line',
          'Go to an empty line and press “/”',
          'Select a word and press the right mouse button',
          'Paste a table or some code here and press Enter',
        ])}
        ${callout('tip', '<p>Ctrl+Z takes changes back even after a restart.</p>')}
        <h2>What you can break</h2>
        <p>Everything. Write over it, move it, delete it.</p>`,
    },
    {
      title: 'The way of an order',
      boxes: {
        site: 'Website',
        app: 'Courier’s\napp',
        orders: 'Orders',
        pay: 'Payment',
        stock: 'Farm stock',
        mail: 'Mail and texts',
      },
    },
    {
      title: 'Ordering without an account',
      html: `
        <p><strong>We decided:</strong> a phone number and an address are enough for the first order. The account makes itself when somebody comes back for a second one.</p>
        <h2>Why</h2>
        <p>Of a hundred people who fill a basket, forty-one get as far as paying. Twenty-six leave at “Choose a password”. No other step costs us as much. The figures come from here: [[retro]].</p>
        <h2>What else we looked at</h2>
        <ul>
          <li><p><strong>Signing in through social networks.</strong> Quick, but a third of our customers are over fifty, and they ring up to ask who will see their order.</p></li>
          <li><p><strong>A password after paying.</strong> More honest, but still a password.</p></li>
          <li><p><strong>A code by text message.</strong> We took this one: the courier needs the number anyway.</p></li>
        </ul>
        <h2>What it costs</h2>
        <p>One person with two numbers becomes two customers. We join them by hand when asked; if that happens more than five times a week, we come back to the question.</p>`,
    },
    {
      title: 'Why seasonal goods stay in the catalogue',
      html: `
        <p>Nobody sells strawberries in October, but people still find their page by searching. It used to be a 404, and they left.</p>
        <p><strong>Now</strong> the page stays. Instead of “Add to basket” it says “Tell me when they’re ripe”, and below are three similar things that we have today.</p>
        <p>Last season this brought us 1,840 addresses. On the first morning in June they bought all the strawberries of three farms, and by lunchtime we were apologising.</p>`,
    },
    {
      title: 'Review: why people leave their baskets',
      html: `
        <p>There were Vera, Ilya, Olya and Anya. Forty minutes instead of an hour, because the figures had been brought along.</p>
        <h2>What we saw</h2>
        <ul>
          <li><p>A password scares people off more than the price of delivery.</p></li>
          <li><p>The delivery time is chosen last and should come first: if we can only come on Thursday, people fill another basket.</p></li>
          <li><p>On a phone the “Pay” button hides under the keyboard. None of us ever noticed: we had all tested on large screens.</p></li>
        </ul>
        <h2>Who does what</h2>
        ${table([
          ['Who', 'What', 'When'],
          ['Vera', 'Describes ordering without an account', 'demo on Friday'],
          ['Ilya', 'Mends the button without waiting for the rest', 'today'],
          ['Olya', 'Draws the choice of a time as the first step', 'by Wednesday'],
        ])}`,
    },
    {
      title: 'The “Pay” button hides under the keyboard',
      checklist: [
        '+ Reproduce it on a small phone',
        'Fix the button above the keyboard',
        'Check it with large letters',
      ],
      html: `
        <p>On screens lower than 700 pixels the keyboard covers the button, and the form seems to hang. Happens every time: open the basket, go to the field “Flat”.</p>`,
    },
    {
      title: 'Delivery time as the first step',
      html: `
        <p>The mock-up is ready. What’s left is to decide what to show when there is no free time at all. Olya suggests the nearest day in large letters and “Call me if something comes up earlier”.</p>`,
    },
    {
      title: 'First order by a code from a text message',
      checklist: [
        'Send the code',
        'Send it again after a minute',
        'What to do if no message arrives',
        'Join with the former customer',
      ],
      html: `<p>Why we do it, and why this way: [[guest]].</p>`,
    },
    {
      title: 'Find “aubergines” by “eggplants” too',
      html: `
        <p>Support collects the pairs: courgettes and zucchini, rocket and arugula, spring onions and scallions. Forty pairs cover nearly all searches that find nothing.</p>`,
    },
    {
      title: 'Stand-up',
      html: `<p>On our feet, and with one question for everybody: what’s in your way?</p>`,
    },
    {
      title: 'Demo: a basket without an account',
      html: `<p>We show it on somebody else’s phone. We invite Sveta from support: she knows where people stumble.</p>`,
    },
    {
      title: 'Photos in the catalogue load twice as fast',
      html: `<p>It was 2.4 MB a page and is 900 KB. Nobody could see the difference, not even the farmer who had taken the pictures of those pears.</p>`,
    },
  ],
}
