/*
 * Checks that an imported link with a numbered ending finds the second of two headings with the
 * same text.
 */
import { expect, it } from 'vitest'
import { markdownToDoc } from '../../../shared/editor'
import { findHeadingNamed } from './doc-outline'

it('finds the heading that a link of an imported note leads to', () => {
  const resolveDocLink = () => ({ itemId: 'n_1', href: 'zelkora://p/note/a' })
  const link = markdownToDoc('[см.](План.md#глава-2-1)', { resolveDocLink }).firstChild?.firstChild
  const [, place = ''] = link?.marks[0]?.attrs.href.split('#') ?? []
  const page = markdownToDoc('# Глава 2\n\n# Глава 2\n\n# Глава 3')
  // The second heading starts where the first ends: 7 letters and 2 borders, so 9.
  expect(findHeadingNamed(page, place)).toBe(page.firstChild?.nodeSize)
})
