/*
 * Follows useDeviceGoods through a seeded catalog, an added good and a player preview, waiting for
 * each new reading because the goods are read asynchronously.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startPlayerPreview } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { stopPlayerPreview } from '#storage/state/preview.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { catalogActions } from './actions/catalog.ts'
import { useDeviceGoods } from './device-goods.ts'

beforeEach(emptyDevice)
beforeEach(ensureDeviceCampaignReady)
afterEach(() => act(stopPlayerPreview))

test('screens show the DM’s own goods as they change, and a previewed player none of them', async () => {
  const { result } = renderHook(useDeviceGoods)
  const shows = (count: number) => waitFor(() => expect(result.current?.catalog).toHaveLength(count))
  await shows(97)
  const [good] = result.current?.catalog ?? []
  // A copy of a seeded good under its own id adds an entry: 97 + 1 = 98.
  if (good) await catalogActions.addGoods([{ ...good, id: 'own', name: 'Dragon egg' }])
  await shows(98)
  act(() => startPlayerPreview({ name: 'Ana', purseIds: ['ana'] }))
  // The change of seat clears the goods at once, before the new reading ends, so the DM's own
  // never show in the preview.
  expect(result.current).toBeUndefined()
  await shows(97)
})
