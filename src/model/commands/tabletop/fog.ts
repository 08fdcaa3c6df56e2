import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { allDistinct, id } from '../../records/fields.ts'
import { fogShapeSchema, type FogState, fogStateSchema, maxFogShapes } from '../../records/world/fog.ts'
import { mapTabletopSettings, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { consolidateFog } from '../../rules/maps/consolidate-fog.ts'
import { applyFogDiff, fogDiff, rebaseFogHistory } from '../../rules/maps/fog.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'
import { defineCommand } from '../define-command.ts'
import { assertSetsScenes, openMap, storeSettings, writeMapEvent } from './open-map.ts'

const steps = 20

const change = {
  action: z.enum(['shape', 'undo', 'redo', 'reveal-all', 'conceal-all', 'enable', 'disable', 'consolidate']),
  shape: fogShapeSchema.optional(),
  /** What the DM's device found the fog to consolidate to. */
  result: fogStateSchema.optional(),
  /** The rest of a brush stroke that is too long for one shape. */
  continued: z.array(fogShapeSchema).min(1).max(19).optional(),
}

type Change = z.output<z.ZodObject<typeof change>>

/** The DM shows and hides parts of a map. */
export const mapFog = defineCommand({
  kind: 'map-fog',
  schema: z.strictObject({ mapId: id, before: fogStateSchema, ...change }),
  run(context, { mapId, before, ...wanted }) {
    const map = openMap(context, mapId)
    assertSetsScenes(context)
    const stored = mapTabletopSettings(map)
    const { fog } = stored
    must(sameRecord(fog, before), 'Exploration changed. Refresh before revealing or concealing an area.')
    must(
      wanted.result === undefined || wanted.action === 'consolidate',
      'Only fog consolidation supplies a resulting fog.',
    )
    const settings = {
      ...stored,
      fogUndo: rebaseFogHistory(fog, stored.fogUndo),
      fogRedo: rebaseFogHistory(fog, stored.fogRedo),
    }
    const { action } = wanted
    const changed = action === 'undo' || action === 'redo' ? stepped(settings, action) : painted(settings, wanted)
    storeSettings(context, map, { ...settings, ...changed, revision: stored.revision + 1 })
    writeMapEvent(context, map, 'Map exploration updated')
  },
})

type Explored = Pick<TabletopSettings, 'fog' | 'fogUndo' | 'fogRedo'>

/** Goes one step back, or forth again. */
function stepped({ fog, fogUndo, fogRedo }: Explored, action: 'undo' | 'redo'): Explored {
  const [from, to] = action === 'undo' ? [fogUndo, fogRedo] : [fogRedo, fogUndo]
  const next = applyFogDiff(fog, from.at(-1) ?? refuse(`There is no exploration change to ${action}.`))
  const [left, further] = [from.slice(0, -1), [...to, fogDiff(next, fog)].slice(-steps)]
  return action === 'undo'
    ? { fog: next, fogUndo: left, fogRedo: further }
    : { fog: next, fogUndo: further, fogRedo: left }
}

function painted({ fog, fogUndo }: Explored, wanted: Change): Explored {
  const next = fogAfter(fog, wanted)
  return { fog: next, fogUndo: [...fogUndo, fogDiff(next, fog)].slice(-steps), fogRedo: [] }
}

function fogAfter(fog: FogState, { action, shape, result, continued = [] }: Change): FogState {
  must(action === 'shape' || continued.length === 0, 'Only a brush stroke can continue across shapes.')
  switch (action) {
    case 'shape': {
      const shapes = [...fog.shapes, ...(shape ? [shape, ...continued] : [])]
      must(
        shape && shapes.length <= maxFogShapes && allDistinct(shapes.map((each) => each.id)),
        'Choose a new valid exploration shape; consolidate or reset a full fog history.',
      )
      return { ...fog, enabled: true, shapes }
    }
    case 'reveal-all':
    case 'conceal-all':
      return { enabled: true, base: action === 'reveal-all' ? 'revealed' : 'concealed', shapes: [] }
    case 'consolidate': {
      const consolidated = consolidateFog(fog).fog
      must(consolidated !== fog, "This map's fog is already consolidated.")
      must(sameRecord(consolidated, result), 'Exploration changed. Refresh before consolidating fog.')
      return consolidated
    }
    default:
      return { ...fog, enabled: action === 'enable' }
  }
}
