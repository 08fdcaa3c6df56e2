import {
  Anchor,
  BrickWall,
  CircleUserRound,
  DoorOpen,
  Flag,
  Grid3x3,
  Lightbulb,
  type LucideIcon,
  MapPinned,
  MapPinPlus,
  Paintbrush,
  Pentagon,
  SquareDashed,
} from 'lucide-react'
import type { MapSetup, PlacementKind, SetupTool } from '../view/viewport-props.ts'
import type { SceneToolId } from '../tools/tool-table.ts'
import type { Toolbox } from '../tools/toolbox.ts'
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

interface RevealToolEntry {
  tool: SceneToolId
  label: string
  /** Pressed with Shift. */
  letter?: string
  icon: LucideIcon
}

/** The DM's tools for what players see, in their order. */
export const revealTools: readonly RevealToolEntry[] = [
  { tool: 'fog-brush', label: 'Fog brush', letter: 'F', icon: Paintbrush },
  { tool: 'fog-rectangle', label: 'Fog rectangle', icon: SquareDashed },
  { tool: 'fog-polygon', label: 'Fog polygon', icon: Pentagon },
  { tool: 'wall', label: 'Walls & doors', letter: 'W', icon: BrickWall },
  { tool: 'light', label: 'Lights', letter: 'I', icon: Lightbulb },
]

interface SetupRailInput extends Pick<MapSetup, 'tool' | 'arm'> {
  tools: Pick<Toolbox, 'tool'>
  selectTool: (tool: SceneToolId) => void
}

/** Where the settings have more about what a tool places. */
export function settingsGroupOf(tool: SetupTool): string {
  if (tool === 'token') return 'combat'
  return tool === 'record' || tool === 'entrance' || tool === 'grid' ? 'this-map' : 'places'
}

/** The same as they stand on the rail. */
export function setupRailTools({ tool: armed, arm, tools, selectTool }: SetupRailInput): RailTool[] {
  const shifted = (letter?: string) => letter && { shortcut: `⇧${letter}`, keys: `Shift+${letter}` }
  const setup = setupTools.map(({ tool, letter, opensPanel, ...shown }) => ({
    ...shown,
    ...shifted(letter),
    id: tool,
    [opensPanel ? 'expanded' : 'pressed']: tool === armed,
    onClick: () => arm(tool),
  }))
  const reveal = revealTools.map(({ tool, letter, ...shown }) => ({
    ...shown,
    ...shifted(letter),
    id: tool,
    group: 'Reveal',
    pressed: armed === undefined && tool === tools.tool,
    onClick: () => selectTool(tool),
  }))
  const isPlacing = ({ group }: RailTool) => group === 'Place'
  return [...setup.filter(isPlacing), ...reveal, ...setup.filter((tool) => !isPlacing(tool))]
}
