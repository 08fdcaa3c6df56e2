/*
 * Draws one NPC as a list entry: who and where they are, links into the map and quests, and a fold
 * with details and actions. Whereabouts come from the table through the NPC's purse, while
 * nearness and the services line are handed in by the parent. The role of the seat decides how
 * much of the fold is filled, and a player gets the fold only if there is a description or the NPC
 * works at a forge. Interacting, configuring and duplicating are passed up as callbacks.
 */
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { NpcQuestStrip } from '#encounters/quests/npc-quest-strip.tsx'
import { RemovePurseButton } from '#party/purses/remove-purse-button.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Person } from '#ui/icons/person.tsx'
import { NpcForges } from '../forge/npc-forges.tsx'
import { NpcBarterAnswers } from '../desk/npc-barter-answers.tsx'
import { NpcServicePermissions } from '../services/npc-service-permissions.tsx'

interface NpcCardProps {
  table: CampaignTable
  npc: Npc
  isNear: boolean
  /** What they do for money. */
  services: string
  /**
   * The card opens nothing itself for these three. Configure and duplicate are offered to the DM
   * alone, interact to everybody who sees the card.
   */
  onInteract: () => void
  onConfigure: () => void
  onDuplicate: () => void
}

/** One of the world's people, with what can be done. */
export function NpcCard({ table, npc, isNear, services, onInteract, onConfigure, onDuplicate }: NpcCardProps) {
  const isDm = useSeat().role === 'dm'
  // These two limit removal: outside a joined room the DM gets the button, inside one only where
  // `mine` holds as well.
  const { joined, mine } = useRoomLink()
  const { id, name, portrait, description, barterAllowed } = npc
  // One matching profile is enough. It opens the fold for players too, even where the NPC has no
  // description, because the forges are listed in there.
  const worksAtForge = readBlacksmith(table.journal.blacksmith).profiles.some(({ npcId }) => npcId === id)
  // An NPC's purse carries the NPC's own id, so no other link between the two is needed. It may be
  // missing, and then there is no remove button.
  const purse = findById(table.purses, id)
  // Without a purse, an object with just the id stands in, so that the placement rules below can
  // still be asked about this NPC.
  const placed = purse ?? { id }
  // Travelling with the party is asked first and hides the place name: an NPC in the party reads
  // "In party", and only the others get the label of their location.
  const place = characterPlacement(table, placed).inParty
    ? 'In party'
    : locationLabel(readMarket(table.journal.market), characterLocationId(table, placed))
  const barter = barterAllowed ? 'Bartering allowed' : 'No bartering'
  return (
    <li className="people-card">
      <div className="people-who">
        <Person name={name} portrait={portrait} />
        <div>
          <h2 className="subheading">
            <AppLink href={libraryRecordHref('npc', id)} className="no-underline hover:underline">
              {name}{' '}
              <span className="arrow" aria-hidden>
                →
              </span>
            </AppLink>
          </h2>
          {services && <p className="small font-semibold">{services}</p>}
          <p className="small hint">{[place, isNear ? 'Nearby' : 'Away / hidden', barter].join(' · ')}</p>
        </div>
        <Button variant="secondary" className="ml-auto" onClick={onInteract}>
          View & interact
        </Button>
      </div>
      <MapRecordStrip reference={{ kind: 'npc', id }} hideUnplacedForPlayers />
      <NpcQuestStrip npcId={id} name={name} />
      {(description || isDm || worksAtForge) && (
        <Disclosure summary="Details & actions" aria-label={`Details & actions for ${name}`}>
          <div className="grid gap-3">
            {description && <p className="people-words">{description}</p>}
            {isDm && (
              <div className="flex flex-wrap gap-2">
                <Button variant="secondary" onClick={onConfigure}>
                  Configure NPC
                </Button>
                <Button variant="outline" onClick={onDuplicate}>
                  Duplicate NPC
                </Button>
                {purse && (!joined || mine) && <RemovePurseButton purse={purse} label="Remove NPC" />}
              </div>
            )}
            <NpcForges npc={npc} table={table} dm={isDm} />
            {isDm && <NpcServicePermissions npc={npc} table={table} />}
            {isDm && barterAllowed && <NpcBarterAnswers npc={npc} table={table} />}
          </div>
        </Disclosure>
      )}
    </li>
  )
}
