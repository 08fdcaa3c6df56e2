/*
 * Tells which map is being viewed, which one the players are directed to and how the room is
 * connected. For the DM it adds buttons that hand a command to `WorldActionButton`. Which ones
 * appear depends on the state: activating needs a shared map, clearing and the browsing switch
 * need an active scene, and the display switch needs `playerDisplay`. The viewed map and the
 * active one are independent, so opening another map here changes nothing for the players.
 */
import type { ReactNode } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { activateScene, toggleTabletopSession } from '#model/rules/visibility/toggle-commands.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { roomStatusLines } from '#rooms/status/room-status.ts'
import { tvDisplayAndroidNote } from '#shell/maps/tv-display-note.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'

/**
 * Both are optional: without `map` the bar still names the active scene, and without
 * `playerDisplay` the display switch and its Android note are left out.
 */
interface MapSessionBarProps {
  /** The map that is being viewed. */
  map?: MapRecord | undefined
  /** The button of the players' display; without one, nothing here offers the display. */
  playerDisplay?: (shown: { mapId?: string | undefined; encounterId?: string | undefined }) => ReactNode
}

/** Which map this is, which one the table looks at, and for the DM the way to change that. */
export function MapSessionBar({ map, playerDisplay }: MapSessionBarProps) {
  // Decides on wording and buttons only; both roles get the names of the viewed and the active
  // scene and the line about the room.
  const isDm = useSeat().role === 'dm'
  // Kept in its stored form next to the version that `readWorld` returns: the commands below take
  // `stored`, while the texts and conditions use the read one.
  const stored = useLedgerValue((table) => table.journal.world)
  const world = readWorld(stored)
  const session = tabletopSessionOf(world)
  // The id can be null when no scene is active, or can belong to a map that is no longer there. If
  // nothing is found the line says "Not directed", yet the button that clears the scene goes by
  // the id alone and so remains available in the second case.
  const active = findById(world.maps, session.activeMapId ?? '')
  return (
    <section aria-label="Map session status" className="grid gap-2">
      <div className="flex flex-wrap gap-x-6">
        <p>
          Viewing: <strong>{map?.name ?? 'No scene'}</strong>
        </p>
        {isDm && map && <p>{map.visible ? 'Shared access' : 'DM preparation · private'}</p>}
        <p>
          Players’ active scene: <strong>{active?.name ?? 'Not directed'}</strong>
        </p>
      </div>
      {isDm && (
        <div className="flex flex-wrap items-start gap-2">
          {map?.visible && (
            <WorldActionButton input={activateScene({ world: stored }, map.id, randomId())}>
              Activate for players
            </WorldActionButton>
          )}
          {map && !map.visible && <p className="small hint">Share this map in its editor before activating it.</p>}
          {session.activeMapId !== null && (
            <>
              <WorldActionButton input={activateScene({ world: stored }, null, randomId())}>
                Clear active scene
              </WorldActionButton>
              <WorldActionButton input={toggleTabletopSession({ world: stored }, 'playerBrowsing')}>
                {session.playerBrowsing ? 'Restrict browsing to active scene' : 'Allow shared-scene browsing'}
              </WorldActionButton>
            </>
          )}
          {playerDisplay && (
            <WorldActionButton input={toggleTabletopSession({ world: stored }, 'tvEnabled')}>
              {session.tvEnabled ? 'Disable TV / player display' : 'Enable optional TV / player display'}
            </WorldActionButton>
          )}
          {session.tvEnabled &&
            playerDisplay?.({
              mapId: map?.visible ? map.id : undefined,
              // One that was fought there earlier would take the place of the one that the table follows.
              encounterId: world.combat?.mapId === map?.id ? world.combat?.encounterId : undefined,
            })}
        </div>
      )}
      <p className="small hint">
        <RoomWords /> · {session.tvEnabled ? 'Optional display enabled' : 'TV off'}.{' '}
        {isDm
          ? 'Browsing and preparation do not activate a scene or change a projected display.'
          : 'Your camera is independent until the DM explicitly shares a view.'}
      </p>
      {isDm && playerDisplay && <p className="small hint">{tvDisplayAndroidNote}</p>}
    </section>
  )
}

/**
 * A component of its own, so that a change of the room state or of the connection redraws this
 * line and not the whole bar.
 */
function RoomWords() {
  const state = useRoomState()
  const isOnline = useIsOnline()
  const { mode, room, play } = roomStatusLines(state, { online: isOnline })
  // The play line is added only once the room is joined: before that the text has two parts, "mode
  // · room", and afterwards three.
  return [mode, room, ...(state.joined ? [play] : [])].join(' · ')
}
