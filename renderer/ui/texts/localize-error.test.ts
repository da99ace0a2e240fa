import { expect, it } from 'vitest'
import { t } from '../../../shared/translate'
import { localizeIpcError } from './localize-error'

it('says of what a lock has cut off that it was, and not that the store is locked', () => {
  const refusal = new Error(t('ru', 'storage.locked'))
  expect(localizeIpcError(refusal, '')).toBe(t('ru', 'storage.cutOff'))
})
