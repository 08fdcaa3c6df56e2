import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { mapCameraSchema } from './map-point.ts'

/** The encounter that is played on a map. */
export const combatPresentationSchema = z.strictObject({
  id,
  encounterId: id,
  encounterRevision: z.int().min(0),
  mapId: id,
  mode: z.enum(['grid', 'theatre']),
  phase: z.enum(['prepared', 'active']),
  /** The map's grid in canonical JSON, as it was when its scale was confirmed. */
  gridFingerprint: z.string().max(1000).optional(),
  scaleConfirmed: z.boolean(),
  showPlayers: z.boolean(),
  returnMapId: id,
  returnCamera: mapCameraSchema,
})

export type CombatPresentation = z.infer<typeof combatPresentationSchema>
