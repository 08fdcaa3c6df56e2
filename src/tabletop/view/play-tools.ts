/*
 * Builds the list of tools for the map's rail from the current state of the toolbox, sketches,
 * panels, journey planner and fight. It holds no state itself: pressed, expanded and badge values
 * are read on each call, and clicks go back to the actions, panels or menu callback that were
 * passed in. Initiative, quests, the area template and the here tool appear only when their
 * conditions hold.
 */
import {
  Cone,
  Hand,
  Layers,
  MapPinHouse,
  Menu,
  MousePointer2,
  Pencil,
  Radio,
  Route,
  Ruler,
  ScrollText,
  Swords,
} from 'lucide-react'
import { countOf } from '#model/base/text.ts'
import type { ScreenPoint } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { RailTool } from '../frame/map-rail.tsx'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { QuestsOnMap } from '../quests/use-quests-on-map.ts'
import type { Here } from '../here/use-here.ts'
import type { SceneToolId } from '../tools/tool-table.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapFight } from '../turns/use-map-fight.ts'
import type { Panels } from './use-panels.ts'
import type { Travel } from './use-travel.ts'
import type { ViewActions } from './use-view-actions.ts'

interface PlayToolsInput {
  tools: Toolbox
  sketches: PersonalSketches
  panels: Panels
  travel: Travel
  actions: ViewActions
  camera: MapCameraControl
  openMenu: (at: ScreenPoint) => void
  /** One of the DM's setup tools is in hand. */
  isArmed: boolean
  isDm: boolean
  fight: MapFight
  quests: QuestsOnMap | undefined
  /** While a record is pinned to the map, it isn't there. */
  here: Here | undefined
}

/** Everybody's tools, in their order. */
export function playTools({
  tools,
  sketches,
  panels,
  travel,
  actions,
  camera,
  openMenu,
  isArmed,
  isDm,
  fight,
  quests,
  here,
}: PlayToolsInput): RailTool[] {
  // The toolbox keeps its own current tool, so matching the id isn't enough to show it as pressed:
  // with 'pan' current and a sketch active, Pan stays unpressed. An armed setup tool or an open
  // planner has the same effect.
  const scene = (id: SceneToolId, key: string) => ({
    id,
    shortcut: key,
    keys: key,
    pressed: !isArmed && !sketches.active && !travel.planner.isOpen && tools.tool === id,
    onClick: () => actions.selectTool(id),
  })
  // Array order is the order of the tools. Conditional entries spread either a one-element array
  // or an empty one, so an absent tool leaves no gap. Fields written after a scene spread win,
  // which is how Ping replaces the default onClick.
  return [
    { ...scene('pan', 'V'), group: 'Move', label: 'Pan', icon: Hand },
    { ...scene('select', 'S'), group: 'Move', label: 'Select / move', icon: MousePointer2 },
    {
      ...scene('ping', 'P'),
      group: 'Play',
      label: 'Ping',
      icon: Radio,
      disabled: actions.isSilent,
      onClick: actions.togglePinging,
    },
    { ...scene('measure', 'M'), group: 'Play', label: 'Measure', icon: Ruler },
    ...(tools.placesAreas ? [{ ...scene('template', 'T'), group: 'Play', label: 'Area template', icon: Cone }] : []),
    {
      id: 'sketch',
      group: 'Play',
      label: 'Draw & notes',
      shortcut: 'D',
      keys: 'D',
      icon: Pencil,
      pressed: sketches.active,
      onClick: actions.startSketching,
    },
    {
      id: 'journey',
      group: 'Play',
      label: 'Plan journey',
      shortcut: 'J',
      keys: 'J',
      icon: Route,
      pressed: travel.planner.isOpen,
      onClick: actions.planRoute,
    },
    ...(isDm || fight.isOn
      ? [
          {
            id: 'initiative',
            group: 'Table',
            label: 'Initiative',
            shortcut: 'I',
            keys: 'I',
            icon: Swords,
            expanded: panels.open === 'initiative',
            controls: 'map-initiative',
            ...(fight.isOn && { badge: '●', badgeLabel: 'Encounter on this map' }),
            // The id toggled here has to be the one that expanded compares with panels.open, or
            // the button would show the wrong state.
            onClick: () => panels.toggle('initiative'),
          },
        ]
      : []),
    ...(quests
      ? [
          {
            id: 'quests',
            group: 'Table',
            label: 'Quests',
            shortcut: 'Q',
            keys: 'Q',
            icon: ScrollText,
            expanded: panels.open === 'quests',
            controls: 'map-quests',
            ...(quests.list.length > 0 && {
              badge: quests.list.length,
              badgeLabel: `${countOf(quests.list.length, 'active quest')} on this map`,
            }),
            onClick: () => panels.toggle('quests'),
          },
        ]
      : []),
    ...(here ? [hereTool(here, panels)] : []),
    {
      id: 'layers',
      group: 'View',
      label: 'Layers',
      shortcut: 'L',
      keys: 'L',
      icon: Layers,
      expanded: panels.open === 'layers',
      controls: 'map-layers',
      onClick: () => panels.toggle('layers'),
    },
    {
      id: 'map-actions',
      group: 'View',
      label: 'Map actions',
      keys: 'Shift+F10',
      icon: Menu,
      onClick() {
        // The menu opens at the middle of the map: left 100 and width 800 give x 500. Without an
        // element all four values default to 0, so it opens at the top left corner.
        const { left = 0, top = 0, width = 0, height = 0 } = camera.element?.getBoundingClientRect() ?? {}
        openMenu({ x: left + width / 2, y: top + height / 2 })
      },
    },
  ]
}

function hereTool({ sheet }: Here, panels: Panels): RailTool {
  // Rows count only in 'here' mode; in any other mode the count is 0, which also leaves out the
  // badge.
  const count = sheet.mode === 'here' ? sheet.rows.length : 0
  // On the road only the label changes, while name stays 'Here'.
  return {
    id: 'here',
    group: 'Table',
    label: sheet.mode === 'road' ? 'Here: on the road' : 'Here',
    name: 'Here',
    shortcut: 'E',
    keys: 'E',
    icon: MapPinHouse,
    expanded: panels.open === 'here',
    controls: 'map-here',
    ...(count > 0 && { badge: count, badgeLabel: `${countOf(count, 'place')} to use here` }),
    onClick: () => panels.toggle('here'),
  }
}
