// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import {
  findDropZoneAtPoint,
  getInsertIndexInZone,
  getListInsertLineTop,
  getRowBand,
  getZoneId,
} from './hit-test'

// Two projects; the first is unfolded and holds a folder and three pages.
// `data-y` is where an element begins and ends.
const TREE = `
  <ul data-drop-zone="folder:__none__" data-y="0 200">
    <li data-drop-index="0" data-drop-block="project-row:a" data-y="0 140">
      <div data-drop-zone="project-row:a" data-drop-row data-y="0 20"></div>
      <div data-drop-zone="item-folders:a:__root__" data-y="20 40">
        <div data-drop-block="item-folder-target:a:f" data-y="20 40">
          <div data-drop-zone="item-folder-target:a:f" data-drop-row data-y="20 40">
            <div data-drop-index="0" data-y="20 40"></div>
          </div>
        </div>
      </div>
      <ul data-drop-zone="entries:a:__none__" data-y="40 140">
        <li data-drop-index="0" data-y="40 60"></li>
        <li data-drop-index="1" data-y="64 84"></li>
        <li data-drop-index="2" data-y="88 108"></li>
      </ul>
    </li>
    <li data-drop-index="1" data-drop-block="project-row:b" data-y="144 164">
      <div data-drop-zone="project-row:b" data-drop-row data-y="144 164"></div>
    </li>
  </ul>
  <ul data-drop-zone="entries:empty:__none__" data-y="200 206"></ul>`

const yOf = (element: Element) => (element.getAttribute('data-y') ?? '0 0').split(' ').map(Number)
const zone = (id: string) => document.querySelector<HTMLElement>(`[data-drop-zone="${id}"]`)!

// jsdom has no layout, so both the boxes and the search for an element at a point are replaced by
// ones that read `data-y`.
beforeEach(() => {
  document.body.innerHTML = TREE
  // A `function`, not an arrow, because `this` has to be the element that is measured.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    const [top = 0, bottom = 0] = yOf(this)
    return new DOMRect(0, top, 100, bottom - top)
  })
  // The last match in page order is the innermost one, since children follow their parents. The
  // end is exclusive: at 20 the project's row no longer counts, but the folder's does.
  document.elementFromPoint = (_x, y) =>
    [...document.querySelectorAll('[data-y]')]
      .filter(element => yOf(element)[0]! <= y && y < yOf(element)[1]!)
      .at(-1) ?? null
})

// An item's middle already counts as its lower half: the first page spans 40 to 60, so 50 gives 1.
// At 142 the search first meets the page at 88, steps back out of both inner lists to the first
// project, and gives 1.
it.each([
  ['entries:a:__none__', 45, 0],
  ['entries:a:__none__', 50, 1],
  ['entries:a:__none__', 62, 1],
  ['entries:a:__none__', 130, 3],
  ['entries:empty:__none__', 203, 0],
  // The pages of a project don't count among the projects.
  ['folder:__none__', 142, 1],
  ['folder:__none__', 180, 2],
  ['item-folders:a:__root__', 39, 1],
])('in %s a drop at %i becomes number %i', (zoneId, y, index) => {
  expect(getInsertIndexInZone(zone(zoneId), y)).toBe(index)
})

// Between two items the line halves the gap: 60 and 64 give 62. For projects the whole unfolded
// block is measured, so 140 and 144 give 142.
it.each([
  ['entries:a:__none__', 0, 40],
  ['entries:a:__none__', 1, 62],
  ['entries:a:__none__', 3, 108],
  ['entries:empty:__none__', 0, null],
  ['folder:__none__', 1, 142],
  ['folder:__none__', 2, 164],
])('in %s the line for number %i is at %s', (zoneId, index, top) => {
  expect(getListInsertLineTop(zone(zoneId), index)).toBe(top)
})

// Rows of 20 px have edges of 4 px, so 2 is before and 38, 18 px into its row, is after. The gap
// at 142 belongs to the list around it, which has no band.
it.each([
  [10, 'project-row:a', 'inside'],
  [2, 'project-row:a', 'before'],
  [38, 'item-folder-target:a:f', 'after'],
  [70, 'entries:a:__none__', null],
  [142, 'folder:__none__', null],
  [300, null, null],
])('at %i lies %s (%s)', (y, zoneId, band) => {
  const hit = findDropZoneAtPoint(50, y)
  expect(hit && getZoneId(hit.zoneEl)).toBe(zoneId)
  expect(hit?.band ?? null).toBe(band)
})

// Both limits belong to the edges: a fifth of 28 is 5.6, and 28 less 5.6 is 22.4. At 8 px the edge
// is raised from 1.6 to 4, which leaves no inside, and 4 itself goes to before because that is
// tested first.
it.each([
  [28, 5.6, 'before'],
  [28, 14, 'inside'],
  [28, 22.4, 'after'],
  [8, 4, 'before'],
  [8, 4.5, 'after'],
])('a row of %i px is divided at %f: %s', (height, y, band) => {
  const row = document.createElement('div')
  row.setAttribute('data-y', `0 ${height}`)
  expect(getRowBand(row, y)).toBe(band)
})
