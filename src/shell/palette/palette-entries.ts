import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { sessionInfo } from '../session/session-info.ts'
import { actionEntries, taskEntries } from './action-entries.ts'
import type { PaletteEntry } from './palette-entry.ts'
import { goodsEntries, recordEntries } from './record-entries.ts'
import { screenEntries } from './screen-entries.ts'

/** Everything that a seat can find, in the order in which it is offered. The device's catalog is the DM's alone. */
export function paletteEntries(
  table: CampaignTable | undefined,
  seat: Seat,
  catalog: readonly CatalogItem[] = [],
): PaletteEntry[] {
  const dm = seat.role === 'dm'
  const isPlaying = table !== undefined && sessionInfo(table.journal).running !== undefined
  // The tasks stand last: without a search, only the first forty are shown.
  const places = [...actionEntries(dm, isPlaying), ...screenEntries(dm), ...taskEntries(dm)]
  return table ? [...places, ...recordEntries(table, seat), ...(dm ? goodsEntries(catalog) : [])] : places
}
