import { Anchor, CircleUserRound, DoorOpen, Flag, Grid3x3, type LucideIcon, MapPinned, MapPinPlus } from 'lucide-react'
import type { MapSetup, PlacementKind, SetupTool } from '../view/viewport-props.ts'
import type { RailTool } from './map-rail.tsx'

interface SetupToolEntry {
  tool: SetupTool
  label: string
  /** Where the visible name is another one. */
  name?: string
  /** Pressed with Shift. */
  letter: string
  group: 'Place' | 'Combat'
  icon: LucideIcon
  /** What a tap on the map places; without it, the tool has a panel alone. */
  places?: PlacementKind
  /** Its panel opens at once, before anybody taps the map. */
  opensPanel?: boolean
}

/** The DM's tools that put something on the map, in their order. */
export const setupTools: readonly SetupToolEntry[] = [
  { tool: 'party', label: 'Party position', letter: 'P', group: 'Place', icon: MapPinned, places: 'party' },
  { tool: 'marker', label: 'Place marker', name: 'Marker', letter: 'M', group: 'Place', icon: Flag, places: 'marker' },
  { tool: 'entrance', label: 'Entrance', letter: 'E', group: 'Place', icon: DoorOpen, places: 'record' },
  { tool: 'record', label: 'Place record', letter: 'R', group: 'Place', icon: MapPinPlus, places: 'record' },
  { tool: 'anchor', label: 'Location link', letter: 'L', group: 'Place', icon: Anchor, places: 'anchor' },
  {
    tool: 'token',
    label: 'Combat token',
    letter: 'T',
    group: 'Combat',
    icon: CircleUserRound,
    places: 'token',
    opensPanel: true,
  },
  { tool: 'grid', label: 'Grid & scale', letter: 'G', group: 'Combat', icon: Grid3x3, opensPanel: true },
]

/** The same as they stand on the rail. */
export function setupRailTools({ tool: armed, arm }: Pick<MapSetup, 'tool' | 'arm'>): RailTool[] {
  return setupTools.map(({ tool, label, name, letter, group, icon, opensPanel }) => ({
    id: tool,
    group,
    label,
    name,
    shortcut: `⇧${letter}`,
    keys: `Shift+${letter}`,
    icon,
    [opensPanel ? 'expanded' : 'pressed']: tool === armed,
    onClick: () => arm(tool),
  }))
}
