/*
 * Carries the English wording of a demo project for private life: a trip, sizes, a recipe, books
 * and small errands. Three helpers, table, checklist and callout, are called while the object is
 * built on import, and all three serve the page about the trip, where their results are joined
 * into one HTML string. Besides that call, checklist is also the name of a field on an item, which
 * takes the same kind of strings but stays a list. The item for the trip leads to its plan by
 * [[trip]].
 */
import { callout, checklist, table } from '../blocks'
import type { DemoWords } from '../demo-project'

/**
 * The title alone is enough for an item, as 'Ring Mum' shows, so code that reads these items can't
 * count on a body. In the table each row has three strings, the first row being the headings. Days
 * 3 and 4 share a row, which is why five rows make up the six days of the title, and no drive is
 * longer than the four hours the page allows. The camera's charger turns up in the list of
 * forgotten things, in the warning below it and in the checklist for the trip; the joke needs all
 * three. The plus at the start of some entries is written the same way in the call and in the
 * field.
 */
export const english: DemoWords = {
  name: 'Personal',
  goal: 'Less to keep in mind',
  labels: ['Home', 'Family', 'Health', 'Papers'],
  folders: ['Trips', 'Home', 'Books'],
  items: [
    {
      title: 'Karelia by car, six days',
      html: `
        <p>Four of us are going: the two of us, Timofey and the dog. There’s one rule: no more than four hours at the wheel a day.</p>
        <h2>The route</h2>
        ${table([
          ['Day', 'Where', 'Driving'],
          ['1', 'To Lodeynoye Pole. We sleep by the river, dinner comes with us', '3 h 30'],
          ['2', 'Petrozavodsk, the lakeside, potato pasties at the market', '2 h'],
          ['3 and 4', 'A cabin at the lake. No plans, that’s the whole point', '1 h'],
          ['5', 'Ruskeala early in the morning, before the coaches', '3 h'],
          ['6', 'Home by way of Priozersk', '4 h'],
        ])}
        <h2>Forgotten last time</h2>
        ${checklist(['+ The flask', '+ The dog’s bowl', 'A corkscrew', 'The camera’s charger'])}
        ${callout('warning', '<p>Nobody sells chargers on the way: we tried at three petrol stations.</p>')}`,
    },
    {
      title: 'Sizes, models and whatever else they ask in shops',
      html: `
        <ul>
          <li><p><strong>The kitchen window:</strong> 142 × 138 cm, the sill is 25 cm deep.</p></li>
          <li><p><strong>Light bulbs:</strong> E14 in the hall, E27 everywhere else. Warm light, 2700 K.</p></li>
          <li><p><strong>The water filter:</strong> the cartridge with a blue cap, a new one every three months.</p></li>
          <li><p><strong>Paint in the nursery:</strong> what’s left is on the balcony, the colour’s code is on the lid.</p></li>
          <li><p><strong>Timofey:</strong> shoes 34, jacket 146. Check before you buy anything, he grows faster than this page.</p></li>
        </ul>`,
    },
    {
      title: 'The apple cake that never fails',
      html: `
        <p>Grandmother’s recipe, copied from her notebook. A “glass” is the old kind with facets, 200 ml up to the rim.</p>
        <ul>
          <li><p>4 eggs, a glass of sugar, a glass of flour</p></li>
          <li><p>5 sour apples</p></li>
          <li><p>a pinch of salt, and cinnamon if the guests like it</p></li>
        </ul>
        <ol>
          <li><p>Beat the eggs with the sugar for seven minutes. Not five. Then it needs no baking powder.</p></li>
          <li><p>Fold in the flour with a spoon, from the bottom up.</p></li>
          <li><p>Apples below, batter on top, 180 degrees, 40 minutes.</p></li>
          <li><p>Don’t open the oven for the first half hour, whoever asks.</p></li>
        </ol>`,
    },
    {
      title: 'What to read next',
      html: `
        <h2>Now</h2>
        <p><strong>“Summer in Baden-Baden”, Leonid Tsypkin.</strong> The sentences run over a page, and there’s no putting it down. Reading aloud turned out to be easier.</p>
        <h2>Next</h2>
        <ul>
          <li><p><strong>“Oblomov”</strong>, for the second time. At school it seemed to be a book about laziness.</p></li>
          <li><p><strong>“A Young Doctor’s Notebook”</strong>. My father recommends it, and he does that once a year.</p></li>
          <li><p>Something about how bridges work.</p></li>
        </ul>
        <h2>Given up without regret</h2>
        <p>Two books about productivity. Both would have fitted on this page.</p>`,
    },
    {
      title: 'Make an appointment with the dentist',
      html: `<p>Put off for the third month. The call takes two minutes, and they answer from eight.</p>`,
    },
    {
      title: 'The trip to Karelia',
      checklist: [
        '+ The cabin at the lake',
        '+ The dog’s vaccination and passport',
        'Have the brakes checked',
        'Get the maps onto the phone',
        'The camera’s charger!',
      ],
      html: `<p>The plan, day by day: [[trip]].</p>`,
    },
    { title: 'Ring Mum' },
    {
      title: 'Read the meters',
      html: `<p>Cold water is behind the panel on the left, hot water on the right. The torch hangs there too.</p>`,
    },
    {
      title: 'A present for Timofey',
      html: `<p>He let slip something about a telescope. Ask Marat which one to begin with, to see the rings of Saturn and not a smudge.</p>`,
    },
    {
      title: 'Renew the car insurance',
      html: `<p>Comparing three offers saved four thousand and cost fifteen minutes.</p>`,
    },
  ],
}
