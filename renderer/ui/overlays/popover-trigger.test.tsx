/*
 * Runs describeTrigger over a table of button props, each with the same label and no third
 * argument, comparing name and tooltip together.
 */
import { expect, it } from 'vitest'
import { describeTrigger } from './popover-trigger'

// An undefined name leaves the visible caption to name the button; ' Метки ' is trimmed before the
// comparison with the label, so it gets no tooltip either.
it.each([
  ['an icon alone', { children: <svg /> }, { name: 'Метки', tip: 'Метки' }],
  ['a count', { children: [<svg key="i" />, 3] }, { name: 'Метки: 3', tip: 'Метки' }],
  ['a count with a title', { children: 3, title: 'Все' }, { name: 'Все: 3', tip: 'Все' }],
  ['its own caption', { children: <b>Срочно</b> }, { name: undefined, tip: 'Метки' }],
  ['the same caption', { children: ' Метки ' }, { name: undefined, tip: undefined }],
  ['its own name', { children: <svg />, 'aria-label': 'Ещё' }, { name: 'Ещё', tip: undefined }],
  ['disabled', { children: 'Срочно', disabled: true }, { name: 'Метки', tip: 'Метки' }],
  [
    'disabled, an icon with a title',
    { children: <svg />, title: 'Сначала сохраните', disabled: true },
    { name: 'Сначала сохраните', tip: 'Сначала сохраните' },
  ],
])('names a trigger that shows %s', (_name, props, expected) => {
  // toEqual skips undefined properties, so an absent name or tip passes too.
  expect(describeTrigger(props, 'Метки')).toEqual(expected)
})
