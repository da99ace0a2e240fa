/*
 * Saves one name three times through a whole backend and checks the names, bodies and order of the
 * list.
 */
import { expect, it } from 'vitest'
import { startTestBackend } from '../testing'

it('a template whose name is taken gets a number, and stands below the older one', async () => {
  const app = startTestBackend()
  for (const body of ['<p>old</p>', '<p>new</p>', '<p>newest</p>']) {
    // The blanks around the name are trimmed, so each save asks for "Checkup".
    app.invoke('templates:save', { name: ' Checkup ', body })
  }
  expect(app.invoke('templates:list')).toMatchObject([
    { name: 'Checkup', body: '<p>old</p>' },
    { name: 'Checkup (2)', body: '<p>new</p>' },
    { name: 'Checkup (3)', body: '<p>newest</p>' },
  ])
  await app.close()
})
