/*
 * Turns the open panel's name into the side panel beside the map, and into nothing for a name it
 * doesn't handle. It keeps no state: `panels` says what is open, at which point and for which
 * opening, and the handlers in `props`, `tools` and `partyPlacement` carry the DM's choices back
 * out. The panels' own code comes through dynamic imports.
 */
import { Suspense } from 'react'
import { readWorld } from '#model/records/world/world-state.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { SidePanel } from '../frame/side-panel.tsx'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapFight } from '../turns/use-map-fight.ts'
import type { Panels } from '../view/use-panels.ts'
import type { MapViewportProps } from '../view/viewport-props.ts'

const MapCombatWorkspace = lazyPart(async () => (await import('./map-combat-workspace.tsx')).MapCombatWorkspace)
const AddCreaturesPanel = lazyPart(async () => (await import('./add-creatures-panel.tsx')).AddCreaturesPanel, '')
const AddCharactersPanel = lazyPart(async () => (await import('./add-characters-panel.tsx')).AddCharactersPanel, '')

interface EncounterPanelsProps {
  props: MapViewportProps
  panels: Panels
  camera: MapCameraControl
  tools: Toolbox
  fight: MapFight
  partyPlacement: PartyPlacement
  onClose: () => void
}

/** Where the DM brings a fight onto the map, and whoever takes part in it. */
export function EncounterPanels({
  props,
  panels,
  camera,
  tools,
  fight,
  partyPlacement,
  onClose,
}: EncounterPanelsProps) {
  const { map, table, slots, selectMap } = props
  const { open, at, openings } = panels
  switch (open) {
    // A changed `openings` remounts the workspace, so what was planned or told at an earlier
    // opening is gone. Without a point `here` stays empty, and the workspace takes `currentView()`
    // as the place to come back to.
    case 'encounter':
      return (
        <Suspense
          fallback={
            <SidePanel title="Encounter" closeLabel="Close encounter panel" onClose={onClose}>
              <p role="status">Opening encounter controls…</p>
            </SidePanel>
          }
        >
          <MapCombatWorkspace
            key={openings}
            {...{ table, map, fight, onClose }}
            here={at && { ...at, zoom: camera.read().camera.scale }}
            currentView={camera.currentView}
            openMap={selectMap}
            Tracker={slots.Tracker}
          />
        </Suspense>
      )
    // Creatures need a point to stand on: without `at` nothing is drawn, although this panel
    // counts as open.
    case 'creatures':
      return (
        at && (
          <AddCreaturesPanel
            key={openings}
            {...{ map, onClose }}
            point={at}
            world={readWorld(table.journal.world)}
            formation={tools.group.formation}
            isLocked={tools.busy}
          />
        )
      )
    // There is no key here, unlike above: another opening keeps the mounted panel with its state,
    // and reaches it only as a new `asked`.
    case 'characters':
      return (
        at && (
          <AddCharactersPanel
            {...{ table, map, onClose }}
            asked={openings}
            place={(members) => tools.menu.placeAt(partyPlacement.only(members), at)}
          />
        )
      )
    default:
      return null
  }
}
