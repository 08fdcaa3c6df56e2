import { render, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { randomId } from '#contract/cryptography.ts'
import { createMapAssetBundle } from '#contract/maps/map-asset.ts'
import { runCommand } from '#ledger/run.ts'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MapVisibilityPublisher } from './map-visibility-publisher.tsx'

/** Only browsers draw. */
vi.mock('./render-player-view.ts', () => ({
  mapPicture: () => ({ name: 'hall' }),
  renderPlayerView: () =>
    createMapAssetBundle(new Blob([randomId()], { type: 'image/webp' }), {
      width: 10,
      height: 10,
      preview: 'data:image/webp;base64,AAAA',
      purpose: 'render',
    }),
}))

beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

const hall = mapRecordSchema.parse({
  id: 'hall',
  name: 'Hall',
  image: 'data:image/png;base64,AAAA',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 10, rows: 10 },
  tokens: [{ id: 'a', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }],
  tabletop: { movement: 'auto', vision: 'party', ambientLight: true },
})

test('a player at the device that has the maps goes on seeing after each step', async () => {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps: [hall] } } }))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(followCampaign())
  render(<MapVisibilityPublisher />)
  const shown = () => readWorld(getSnapshot().table?.journal.world).maps[0]
  const seesHall = () => waitFor(() => expect(shown()?.tabletop?.frames).toHaveLength(1))
  await seesHall()
  const first = shown()?.tabletop
  const step = { tokenId: 'a', before: { column: 1, row: 1 }, after: { column: 2, row: 1 } }
  const grid = canonicalJson(hall.grid)
  await runCommand({ kind: 'map-token-move', mapId: 'hall', grid, moves: [step], ignoreWalls: false })
  await waitFor(() => expect(shown()?.tabletop?.revision).toBeGreaterThan(first?.revision ?? 0))
  await seesHall()
})
