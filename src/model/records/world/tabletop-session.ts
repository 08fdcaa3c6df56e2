import { deepFreeze } from '../../base/frozen.ts'
import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { mapCameraSchema } from './map-point.ts'

/** What the whole table looks at. */
export const tabletopSessionSchema = z.strictObject({
  /** The map on which players see a fight. */
  presentation: z
    .strictObject({ id, mapId: id, mode: z.enum(['grid', 'theatre']) })
    .nullable()
    .optional(),
  /** The player display may be used. */
  tvEnabled: z.boolean().default(false),
  partyFormation: z
    .strictObject({
      shape: z.enum(['cluster', 'line', 'circle']),
      spacing: z.int().min(0).max(4),
      rotation: z.literal([0, 90, 180, 270]),
    })
    .optional(),
  /** A player's token goes along to the map that the player opens. */
  followView: z.boolean().optional(),
  /** The scene that the DM sends players to. */
  activeMapId: id.nullable().default(null),
  /** New each time, so that players' screens turn there once. */
  activationId: id.optional(),
  /** Players may open every shared map, not only the active scene. */
  playerBrowsing: z.boolean().default(true),
  /** The view that the DM shares. */
  camera: z.strictObject({ mapId: id, view: mapCameraSchema, nonce: id }).nullable().default(null),
})

export type TabletopSession = z.infer<typeof tabletopSessionSchema>

const back = '-back'

/** The id of a command that ends a fight on its map. It becomes the `activationId`, though the DM calls nobody. */
export const returnId = (id: string) => `${id}${back}`

export const isReturn = (activationId: string) => activationId.endsWith(back)

const noSession: TabletopSession = deepFreeze(tabletopSessionSchema.parse({}))

/** What the table looks at, of a world that may never have been played on maps. */
export function tabletopSessionOf(world: { readonly tabletop?: TabletopSession | undefined }): TabletopSession {
  return world.tabletop ?? noSession
}
