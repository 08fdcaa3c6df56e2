/*
 * Holds the DM's choices for setting the party down and feeds them into the shared placing store.
 * A caller begins with the result of `first` or `only`, which is a whole placement except for its
 * formation. Once a placement marked `isParty` stands in the store, the hook counts as running,
 * lists the members and offers the panel. From then on an effect carries later changes of members,
 * ticks or the default choice back into that placement.
 */
import { type ReactNode, useEffect, useEffectEvent, useMemo, useState, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { partyToken } from '#model/rules/maps/party-move.ts'
import { isHero } from '#model/rules/party/character-placement.ts'
import { randomId } from '#contract/cryptography.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import type { Placement } from '../tools/placement.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import { type PartyMember, partyMembers } from './party-members.ts'

const PlacePartyPanel = lazyPart(async () => (await import('./place-party-panel.tsx')).PlacePartyPanel)

interface PartyPlacementInput {
  map: MapRecord
  table: CampaignTable
  group: Toolbox['group']
}

export interface PartyPlacement {
  isRunning: boolean
  /** What begins it, for whoever takes up tools. */
  first: () => Omit<Placement, 'formation'>
  /** These and nobody else, once. */
  only: (members: readonly PartyMember[]) => Omit<Placement, 'formation'>
  panel: ReactNode
}

/** The DM sets the party down, and chooses beside the map who comes along. */
export function usePartyPlacement({ map, table, group }: PartyPlacementInput): PartyPlacement {
  const { placing } = group
  const isRunning = useSyncExternalStore(placing.subscribe, () => placing.read()?.isParty === true)
  // Holds only what the DM has ticked or unticked by hand. A purse without an entry follows
  // `isMeant`, and a stored `false` wins over a meant member because `??` passes over undefined
  // and null alone.
  const [ticks, setTicks] = useState<Readonly<Record<string, boolean>>>({})
  const [makeDefault, setMakeDefault] = useState(true)
  /** A character that comes and goes while the DM chooses keeps the same token. */
  const [newIds] = useState(() => new Map<string, string>())

  const members = useMemo(() => (isRunning ? partyMembers(table, map) : []), [isRunning, table, map])
  const isTicked = ({ purseId, isMeant }: PartyMember) => ticks[purseId] ?? isMeant
  // Leaves out `isParty`, so such a placement neither opens the panel nor is overwritten by the
  // ticks. `tokens` has to stay before `newIds`, since building the tokens is what fills the map
  // of ids.
  const only: PartyPlacement['only'] = (all) => ({
    tokens: all.map((member) => member.token ?? newToken(table, member, newIds)),
    newIds: new Set(newIds.values()),
    heroIds: new Set(all.map(({ purseId }) => purseId).filter(isHeroOf(table))),
    mode: 'formation',
  })
  const placementOf = (all: readonly PartyMember[]): Omit<Placement, 'formation'> => ({
    ...only(all.filter(isTicked)),
    makeDefault,
    isParty: true,
  })
  // An effect event sees the members and ticks of the latest render without being a dependency
  // itself. Placements of another kind are left alone, and spreading `now` first keeps the
  // formation chosen so far.
  const follow = useEffectEvent(() => {
    const now = placing.read()
    if (now?.isParty) placing.write({ ...now, ...placementOf(members) })
  })
  useEffect(() => follow(), [members, ticks, makeDefault])

  return {
    isRunning,
    only,
    // Works the members out afresh, because the memoised list is still empty before the placement
    // runs.
    first: () => placementOf(partyMembers(table, map)),
    panel: isRunning && (
      <PlacePartyPanel
        group={group}
        rows={members.map((member) => ({ ...member, isTicked: isTicked(member) }))}
        tick={(purseId, on) => setTicks({ ...ticks, [purseId]: on })}
        makeDefault={makeDefault}
        setMakeDefault={setMakeDefault}
      />
    ),
  }
}

const isHeroOf = (table: CampaignTable) => (purseId: string) => {
  const purse = findById(table.purses, purseId)
  return purse !== undefined && isHero(table, purse)
}

/**
 * Takes the id handed out earlier for this purse, or makes and remembers one, so unticking and
 * ticking a character again yields the same token id.
 */
function newToken(table: CampaignTable, { purseId, name }: PartyMember, ids: Map<string, string>): MapToken {
  const id = ids.get(purseId) ?? randomId()
  ids.set(purseId, id)
  return partyToken(table, { id: purseId, name }, id)
}
