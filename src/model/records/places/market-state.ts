import { deepFreeze } from '../../base/frozen.ts'
import { recordReader, type Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { fitsInPlace, marketLocationSchema } from './market-location.ts'

/** The campaign's places, and the one where the party is; null: nowhere in particular, every shop is within reach. */
export const marketStateSchema = z
  .object({ locations: z.array(marketLocationSchema), currentLocationId: id.nullable() })
  .superRefine(({ locations, currentLocationId }, context) => {
    const fault = (message: string) => context.addIssue({ code: 'custom', message })
    const byId = new Map(locations.map((location) => [location.id, location]))
    if (byId.size < locations.length) fault('Location IDs must be unique.')
    for (const location of locations) {
      if (!fitsInPlace(location.kind, location.parentId === null ? null : byId.get(location.parentId)?.kind))
        fault('Choose a region for a city or town, and a city or town for an area.')
    }
    if (currentLocationId !== null && !byId.has(currentLocationId)) fault('The party location no longer exists.')
  })

export type MarketState = z.infer<typeof marketStateSchema>

const readStoredMarket = recordReader(marketStateSchema)

/** A market to be written to, with no place yet. */
export function emptyMarket(): MarketState {
  return { locations: [], currentLocationId: null }
}

const noMarket = deepFreeze(emptyMarket())

/** The `market` section of the journal; an absent one has no places. */
export const readMarket: Reader<MarketState> = (value) => readStoredMarket(value === undefined ? noMarket : value)
