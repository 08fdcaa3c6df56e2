/*
 * Lists people grouped by where they are, with a search over names, descriptions, services and
 * places. Each render filters the people by the query, groups the matches by a place key, then
 * sorts the groups and the names within them. The query is the only state held here; which person
 * is open belongs to the parent, which gets the chosen id through onOpen. The seat's role decides
 * whether the mark for hidden NPCs is drawn.
 */
import { EyeOff, Scale, ScrollText } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { clsx } from 'clsx'
import { useSeat } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { locationLabel, locationPathLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isNpcVisible } from '#model/rules/npcs/npc-presence.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { questsGivenBy } from '#model/rules/quests/quest-lists.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { matcher } from '#model/base/search.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { PersonGroup, PersonLine } from '#ui/lists/person-groups.tsx'

/** One of the world's people as the list tells of them. */
export interface ListedNpc {
  npc: Npc
  /**
   * Supplied by the caller and taken as given; the register only uses it to rank and count groups.
   */
  isNear: boolean
  /** What they do for money. */
  services: string
}

interface PeopleRegisterProps {
  table: CampaignTable
  people: readonly ListedNpc[]
  /**
   * Undefined while nobody is open, in which case no row is marked as chosen.
   */
  openId: string | undefined
  onOpen: (npcId: string) => void
}

/** Everybody under their place: who travels along first, then who is near. */
export function PeopleRegister({ table, people, openId, onOpen }: PeopleRegisterProps) {
  const seat = useSeat()
  const [query, setQuery] = useState('')
  const isWide = useMediaQuery('(width > 40rem)')
  const market = readMarket(table.journal.market)
  // Gives the key that both the search and the grouping use: "party" for whoever travels along,
  // otherwise a location id, or an empty string for those without a location, who so end up in one
  // group. Party membership is tested first, so a companion isn't listed under the place where the
  // party stands.
  const placeOf = ({ id }: Npc) => {
    const purse = table.purses.find((each) => each.id === id) ?? { id }
    return characterPlacement(table, purse).inParty ? 'party' : (characterLocationId(table, purse) ?? '')
  }
  const match = matcher(query)
  // Trimmed, so a query of nothing but spaces doesn't switch the count and the folds over to
  // search mode.
  const isSearching = query.trim() !== ''
  const found = people.filter(({ npc, services }) =>
    match(npc.name, npc.description, services, locationPathLabel(market, placeOf(npc))),
  )
  const places = [...groupBy(found, ({ npc }) => placeOf(npc))]
    .map(([place, group]) => {
      // One near member is enough to make the whole group count as near.
      const isNear = group.some((each) => each.isNear)
      // Ranks the groups: party 0, near 1, the rest 2. Names only decide between equal ranks, so a
      // near "Mill" comes before a distant "Abbey", and the party before both.
      const order = place === 'party' ? 0 : isNear ? 1 : 2
      return {
        place,
        title: place === 'party' ? 'In party' : locationLabel(market, place),
        isNear,
        order,
        group: group.toSorted((a, b) => compareNames(a.npc.name, b.npc.name)),
      }
    })
    .toSorted((a, b) => a.order - b.order || compareNames(a.title, b.title))
  // Adds up whole groups, in line with the group flag: a near group of three adds three. A party
  // with somebody near is included, although its own heading doesn't say "Nearby".
  const near = places.flatMap(({ isNear, group }) => (isNear ? group : [])).length
  // On a narrow screen only the party and near groups start open, while a wide screen or a search
  // opens all of them. A row tells of the services and falls back to the description when that
  // text is empty.
  return (
    <>
      <div className="people-tools">
        <SearchField label="Find an NPC" placeholder="Name, place or description" value={query} onChange={setQuery} />
        <p className="small hint">
          <FoundCount>
            {isSearching ? `${found.length} found` : `${countOf(people.length, 'person', 'people')} · ${near} nearby`}
          </FoundCount>
        </p>
        <ArrowLink href="/features/trading">Open Trading & Barter</ArrowLink>
      </div>
      <div className="person-groups">
        {places.map(({ place, title, isNear, order, group }) => (
          <PersonGroup
            // A search shows whom it finds, whatever was folded.
            key={`${place} ${isSearching}`}
            title={title}
            count={isNear && order > 0 ? `Nearby · ${group.length}` : String(group.length)}
            isOpen={isWide || order < 2 || isSearching}
          >
            {group.map(({ npc, services }) => (
              <li key={npc.id}>
                <button
                  type="button"
                  className={clsx('person-row', npc.id === openId && 'is-chosen')}
                  data-record={npc.id}
                  aria-current={npc.id === openId || undefined}
                  onClick={() => onOpen(npc.id)}
                >
                  <PersonLine name={npc.name} portrait={npc.portrait} about={services || npc.description} />
                  <span className="people-marks">
                    {questsGivenBy(table, npc.id, seat).length > 0 && (
                      <Mark label="Gives a quest">
                        <ScrollText className="ico" aria-hidden />
                      </Mark>
                    )}
                    {npc.barterAllowed && (
                      <Mark label="Bartering allowed">
                        <Scale className="ico" aria-hidden />
                      </Mark>
                    )}
                    {seat.role === 'dm' && !isNpcVisible(npc, table) && (
                      <Mark label="Hidden from players">
                        <EyeOff className="ico" aria-hidden />
                      </Mark>
                    )}
                  </span>
                </button>
              </li>
            ))}
          </PersonGroup>
        ))}
      </div>
    </>
  )
}

/**
 * The icons passed in are hidden from assistive technology, so the label is given twice: as a
 * tooltip and as text inside the row's button.
 */
function Mark({ label, children }: { label: string; children: ReactNode }) {
  return (
    <span title={label}>
      {children}
      <span className="read-aloud">{label}</span>
    </span>
  )
}
