/*
 * Checks that a selection from the open campaign causes a new drawing only if its content changed.
 * Tables are written to the device and published through the real snapshot store, and the hook
 * reads them from there.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { followCampaign, getSnapshot, publishTable } from './snapshot.ts'
import { useLedgerValue } from './use-ledger.ts'

async function change(stores: Partial<CampaignTable>) {
  // Frozen like the app's own tables: the hook passes frozen selections on as they are and
  // compares the others with the last value.
  const table = await changeCampaign((before) => deepFreeze({ ...before, ...stores }))
  act(() => publishTable(table))
}

let close: () => void
beforeEach(async () => {
  await emptyDevice()
  close = followCampaign()
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  await change(campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben', copper: 0 })] }))
})
afterEach(() => act(close))

const anna = purse({ name: 'Anna' })

test.each<[string, (table: CampaignTable) => unknown, unknown]>([
  ['a record', ({ purses }) => purses[0], anna],
  ['a filtered list', ({ purses }) => purses.filter(({ coins }) => coins.gp > 0), [anna]],
  ['a list of something else', ({ purses }) => purses.map(({ name }) => ({ name })), [{ name: 'Anna' }]],
  ['a set', ({ purses }) => new Set(purses.map(({ name }) => name)), new Set(['Anna'])],
])('a screen that selects %s draws again only when that differs', async (_what, select, selected) => {
  let draws = 0
  const { result } = renderHook(() => {
    draws += 1
    // The arrow is new with each drawing, so the hook can't rely on the same selector coming back.
    return useLedgerValue((table) => select(table))
  })
  const drawn = draws
  // Another table object with the same purses: lists and sets are built anew, yet must count as
  // unchanged.
  await change({ loans: [] })
  expect(draws).toBe(drawn)
  // Ana becomes Anna and Ben goes, in one publication, so exactly one more drawing is due.
  await change({ purses: [anna] })
  expect([result.current, draws]).toEqual([selected, drawn + 1])
})

// The set lies inside an object on purpose: sets have no keys of their own, so comparing keys
// alone would take Ana's and Ben's for equal.
test('a selection follows what the screen was asked to show, whatever it is made of', () => {
  const { result, rerender } = renderHook(
    ({ id }) =>
      useLedgerValue(({ purses }) => ({ names: new Set(purses.filter((of) => of.id === id).map(({ name }) => name)) })),
    { initialProps: { id: 'ana' } },
  )
  expect(result.current).toEqual({ names: new Set(['Ana']) })
  rerender({ id: 'ben' })
  expect(result.current).toEqual({ names: new Set(['Ben']) })
})
