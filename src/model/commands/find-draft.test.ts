/*
 * Takes one of three records out of a draft, then adds a fourth, and checks that the lookup by id
 * follows both changes although it is still handed the earlier list.
 */
import { expect, test } from 'vitest'
import { createDraft } from '../base/draft.ts'
import { findDraft } from './find-draft.ts'

const before = [{ id: 'rope' }, { id: 'torch' }, { id: 'lamp' }]

test.each([
  ['rope', 'torch'],
  ['torch', 'lamp'],
  ['lamp', 'rope'],
])('finds what was added after %s was removed, and no longer what is gone', (gone, left) => {
  const draft = createDraft(before)
  draft.splice(
    draft.findIndex(({ id }) => id === gone),
    1,
  )
  // With 'lamp' gone the last ids differ ('torch' against 'lamp'), so that case reaches the
  // backward search; the other two stop before it.
  expect(findDraft(draft, before, 'oil')).toBeUndefined()
  draft.push({ id: 'oil' })
  expect([gone, left, 'oil'].map((id) => findDraft(draft, before, id)?.id)).toEqual([undefined, left, 'oil'])
})
