import { deepFreeze } from '../base/frozen.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { mapRecordSchema } from '../records/world/map-record.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { position } from './campaign.ts'
import { harbour } from './ship.ts'

/** Ten by ten squares, each twelve miles wide, with a port in both upper corners: one is anchored, the other pinned. */
export const chart = mapRecordSchema.parse({
  id: 'chart',
  name: 'The coast',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: null,
  visible: true,
  anchors: [{ locationId: 'docks', x: 0.05, y: 0.05 }],
  connected: {
    placements: [{ id: 'mill', record: { kind: 'location', id: 'mill' }, x: 0.95, y: 0.05, visibility: 'party' }],
  },
  markers: [],
  grid: { columns: 10, rows: 10, feetPerTile: 12 * 5280 },
})

/** The Gull in port on the chart's coast, with Ana aboard. */
export function coast({ fleet, ...scene }: Parameters<typeof harbour>[0] = {}): CampaignTable {
  const aboard = [{ purseId: 'ana', propertyId: 'gull', returnInParty: true }]
  const table = harbour({ ...scene, fleet: { aboard, ...fleet } })
  const { world = emptyWorld() } = table.journal
  const characterPositions = [...(world.characterPositions ?? []), position({ inParty: false })]
  return deepFreeze({
    ...table,
    journal: { ...table.journal, world: { ...world, maps: [chart], characterPositions } },
  })
}
