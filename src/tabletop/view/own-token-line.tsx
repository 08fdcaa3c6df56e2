import { findById } from '#model/base/index-of-id.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { tokenOf } from '#model/rules/maps/token-squares.ts'
import { mapOfCharacter } from '#model/rules/world/zone-travel.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapViewportProps } from './viewport-props.ts'

type AwayTokenLineProps = Pick<MapViewportProps, 'map' | 'maps' | 'table' | 'selectMap'> & { seat: Seat }

/** Why a player's own character is nowhere to be seen, not even on its turn. */
export function CoveredTokenLine({ map, table }: Pick<MapViewportProps, 'map' | 'table'>) {
  const names = map.tabletop?.coveredPurseIds?.flatMap((id) => findById(table.purses, id)?.name ?? [])
  return names?.map((name) => (
    <p key={name} role="status" className="map-notice">
      {name} stands where the map is hidden from you. The DM can uncover it.
    </p>
  ))
}

interface OwnTokenLineProps {
  /** The player's character that has no token here yet. */
  character: Purse | undefined
  claim: Toolbox['claim']
}

/** The way to a player's character that stands on another map; nothing where one of the player's own is here. */
export function AwayTokenLine({ map, maps, table, seat, selectMap }: AwayTokenLineProps) {
  if (seat.role === 'dm' || seat.purseIds.some((purseId) => tokenOf(map, purseId))) return null
  const away = seat.purseIds.flatMap((purseId) => {
    const there = mapOfCharacter(table, maps, purseId)
    return there && there.id !== map.id
      ? { mapId: there.id, name: findById(table.purses, purseId)?.name ?? 'my token' }
      : []
  })
  return away.map(({ mapId, name }) => (
    <Button key={name} variant="secondary" onClick={() => runWithContextGuard(() => selectMap(mapId))}>
      Show {name}
    </Button>
  ))
}

/** Lets players put their own character on the map. */
export function OwnTokenLine({ character, claim }: OwnTokenLineProps) {
  if (!character) return null
  if (!claim.purseId)
    return (
      <Button variant="secondary" onClick={() => claim.start(character.id)}>
        Place my token
      </Button>
    )
  return (
    <p role="status" className="map-notice map-claim">
      Tap a square to place {character.name}.<LinkButton onClick={claim.cancel}>Cancel</LinkButton>
    </p>
  )
}
