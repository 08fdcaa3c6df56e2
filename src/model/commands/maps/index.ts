import { mapCombatTransition } from './combat-transition.ts'
import { mapMarker } from './map-marker.ts'
import { mapSave } from './map-save.ts'
import { mapToken, mapTokensEdit, mapTokensPlace } from './map-tokens.ts'

/** The DM's maps and what stands on them. */
export const mapCommands = [mapSave, mapMarker, mapToken, mapTokensPlace, mapTokensEdit, mapCombatTransition] as const
