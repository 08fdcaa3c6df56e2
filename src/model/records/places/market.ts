/*
 * Defines the campaign's places and checks them against one another, which the field schemas can't
 * do alone. Parents are looked up by id and their kind compared with `parentKinds`. As that table
 * only leads from area to town or city to region, an accepted chain has at most three places and
 * can't loop.
 */
import { z } from '../../base/schema.ts'
import { allDistinct, id, image, name } from '../fields.ts'

export const locationKinds = ['region', 'city', 'town', 'area'] as const

export type LocationKind = (typeof locationKinds)[number]

export const marketLocationSchema = z.object({
  id,
  kind: z.enum(locationKinds),
  parentId: id.nullable(),
  name,
  description: z.string().max(4000),
  image: image.optional(),
})

export type MarketLocation = z.infer<typeof marketLocationSchema>

/** Which kinds a place may lie in. */
const parentKinds: Readonly<Record<LocationKind, readonly (LocationKind | undefined)[]>> = {
  region: [undefined],
  city: ['region'],
  town: ['region'],
  area: ['city', 'town'],
}

/** The places of the campaign and where the party is; nowhere in particular means that every shop is in reach. */
export const marketSchema = z
  .object({ locations: z.array(marketLocationSchema), currentLocationId: id.nullable() })
  .check(({ value: { locations, currentLocationId }, issues }) => {
    const fault = (message: string) => issues.push({ code: 'custom', message, input: locations })
    const kinds = new Map(locations.map((location) => [location.id, location.kind]))
    if (!allDistinct(locations.map((location) => location.id))) fault('Location IDs must be unique.')
    for (const { kind, parentId } of locations) {
      // Keeps two cases apart: `undefined` for a place without a parent, which suits only a
      // region, and `null` for a parent id that isn't in the list, which suits nothing.
      const parentKind = parentId === null ? undefined : (kinds.get(parentId) ?? null)
      if (parentKind === null || !parentKinds[kind].includes(parentKind))
        fault('Choose a region for a city or town, and a city or town for an area.')
    }
    if (currentLocationId !== null && !kinds.has(currentLocationId)) fault('The party location no longer exists.')
  })

export type MarketState = z.infer<typeof marketSchema>
