import { must, refuse } from '../../base/refusal.ts'
import { allDistinct } from '../../records/fields.ts'
import { type FogShape, type FogState, maxFogShapes } from '../../records/world/fog.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { consolidateFog } from './consolidate-fog.ts'
import { applyFogDiff, fogDiff, rebaseFogHistory } from './fog.ts'
import { sameRecord } from './same-map.ts'

/** What the DM does to the fog. */
export interface FogChange {
  action: 'shape' | 'undo' | 'redo' | 'reveal-all' | 'conceal-all' | 'enable' | 'disable' | 'consolidate'
  shape?: FogShape | undefined
  /** The rest of a brush stroke that is too long for one shape. */
  continued?: FogShape[] | undefined
  /** What the DM's device found the fog to consolidate to. */
  result?: FogState | undefined
}

const steps = 20

type Explored = Pick<TabletopSettings, 'fog' | 'fogUndo' | 'fogRedo'>

/** The fog after a change, with what leads back. The DM's device shows it before the change is stored. */
export function changeFog<Settings extends Explored>(settings: Settings, change: FogChange): Settings {
  const { fog, fogUndo, fogRedo } = settings
  const explored = { fog, fogUndo: rebaseFogHistory(fog, fogUndo), fogRedo: rebaseFogHistory(fog, fogRedo) }
  const { action } = change
  return {
    ...settings,
    ...(action === 'undo' || action === 'redo' ? stepped(explored, action) : painted(explored, change)),
  }
}

/** Goes one step back, or forth again. */
function stepped({ fog, fogUndo, fogRedo }: Explored, action: 'undo' | 'redo'): Explored {
  const [from, to] = action === 'undo' ? [fogUndo, fogRedo] : [fogRedo, fogUndo]
  const next = applyFogDiff(fog, from.at(-1) ?? refuse(`There is no exploration change to ${action}.`))
  const [left, further] = [from.slice(0, -1), [...to, fogDiff(next, fog)].slice(-steps)]
  return action === 'undo'
    ? { fog: next, fogUndo: left, fogRedo: further }
    : { fog: next, fogUndo: further, fogRedo: left }
}

function painted({ fog, fogUndo }: Explored, change: FogChange): Explored {
  const next = fogAfter(fog, change)
  return { fog: next, fogUndo: [...fogUndo, fogDiff(next, fog)].slice(-steps), fogRedo: [] }
}

/** The fog that a shape is painted on. Whoever covers one place of an open map leaves the rest of it open. */
export function fogBeneath(fog: FogState, { reveal }: Pick<FogShape, 'reveal'>): FogState {
  const isOpen = !fog.enabled && fog.shapes.length === 0 && !reveal
  return { ...fog, enabled: true, base: isOpen ? 'revealed' : fog.base }
}

function fogAfter(fog: FogState, { action, shape, result, continued = [] }: FogChange): FogState {
  must(action === 'shape' || continued.length === 0, 'Only a brush stroke can continue across shapes.')
  switch (action) {
    case 'shape': {
      const shapes = [...fog.shapes, ...(shape ? [shape, ...continued] : [])]
      must(
        shape && shapes.length <= maxFogShapes && allDistinct(shapes.map((each) => each.id)),
        'Choose a new valid exploration shape; consolidate or reset a full fog history.',
      )
      return { ...fogBeneath(fog, shape), shapes }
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
