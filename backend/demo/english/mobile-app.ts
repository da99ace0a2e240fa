/*
 * Stores the English wording of a demo project about an app for couriers. It is a single constant
 * with no calls in it, and its items use only titles, HTML bodies and checklists. The story runs
 * from one page to the next: the day with a courier supplies the observations, the page of
 * principles draws on them through [[shift]], and the tasks about the glove and the missing
 * connection pick them up again. A change to one of these usually touches the others.
 */
import type { DemoWords } from '../demo-project'

/**
 * The page of principles says that its first three points come from the shift, so their order
 * carries meaning: a new point belongs at the end, or that sentence must change. Twenty-three
 * addresses and twenty-three times without a glove are the same number and change together. Some
 * checklist entries begin with a plus and a blank and others don't; the mark is part of the
 * string, so keep it when rewording an entry. The item on closing orders has a checklist and a
 * body at once, one doesn't replace the other. Quotation marks inside the titles are curly, which
 * keeps them apart from the quotes of the code.
 */
export const english: DemoWords = {
  name: 'The courier’s app',
  goal: 'A courier sees the next address even without a connection',
  labels: ['Offline', 'Map', 'Bug'],
  folders: ['Observations'],
  items: [
    {
      title: 'What the app has to be like',
      html: `
        <p>It’s used in the frost, with one hand, with a box in the other. Everything else follows from that.</p>
        <ul>
          <li><p><strong>One screen, one action.</strong> What matters now is either the address, or the box, or the signature. Never all at once.</p></li>
          <li><p><strong>Buttons for a thumb</strong> in a glove. Nothing is smaller than 56 pixels.</p></li>
          <li><p><strong>No connection is the normal case.</strong> In a basement, in a lift and out of town everything works the same, and the data leave later.</p></li>
          <li><p><strong>Never ask twice.</strong> The entry code, the floor and the angry dog are remembered with the address.</p></li>
        </ul>
        <p>The first three points were born in a single shift: [[shift]].</p>`,
    },
    {
      title: 'A shift with Kostya: the view from the passenger seat',
      html: `
        <p>Nine hours, twenty-three addresses, eight degrees below zero.</p>
        <ul>
          <li><p><strong>7:40.</strong> Kostya takes a photo of the list of addresses. “In case the app starts thinking.”</p></li>
          <li><p><strong>9:15.</strong> An underground car park, no connection. The order won’t close, so Kostya drives on and closes three at once near the station. In the report that looks like being late.</p></li>
          <li><p><strong>12:30.</strong> Takes off his glove to press “Delivered”. Twenty-three times a shift.</p></li>
          <li><p><strong>15:05.</strong> The navigation leads to a barrier. Kostya knows the way round, the app doesn’t, and has nowhere to learn it from.</p></li>
        </ul>
        <h2>Conclusion</h2>
        <p>We spent half a year improving the map, and the map is fine. What needs mending is the “Delivered” button.</p>`,
    },
    {
      title: 'What to tell the app store',
      html: `
        <p>The reviewers can’t get in: signing in takes a courier’s number. Last time it took a week of letters, so the answer lies here.</p>
        <ul>
          <li><p>The number for reviews is 0000. Its shift is always open, and its addresses are made up.</p></li>
          <li><p>The location is only needed during a shift. The first screen and the description say so.</p></li>
          <li><p>The app is for staff, so there is nothing to buy in it, and no advertising.</p></li>
        </ul>`,
    },
    {
      title: 'Close an order without a connection',
      checklist: [
        '+ A queue of actions on the phone',
        '+ The time of delivery comes from the phone',
        'Send it once the connection is back',
        'Two phones that disagree about one order',
      ],
      html: `<p>What matters is the time: the moment of delivery counts, not the moment when the server heard of it.</p>`,
    },
    {
      title: '“Delivered” works in a glove',
      html: `<p>Not a tap, but a swipe across the whole screen. Hard to do by accident, easy to hit. Try it in Kostya’s gloves, he promised to bring them.</p>`,
    },
    {
      title: 'Notes on an address: entry code, way round, dog',
      html: `<p>The next courier sees them, the customer doesn’t. The latest note comes first, those older than a year are grey.</p>`,
    },
    {
      title: 'The phone gets hot while it charges in the car',
      html: `<p>The map is drawn again even when the car stands still. Four people in twelve had their phones switch off by lunchtime.</p>`,
    },
    {
      title: 'One more shift with a courier',
      html: `<p>Take a flask and give no advice. Watch what the hands do.</p>`,
    },
    {
      title: 'The new version for five couriers',
      html: `<p>Three days without a complaint. The only question was: “So what changed?” No better praise than that.</p>`,
    },
  ],
}
