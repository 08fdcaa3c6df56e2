/*
 * Shows the party's characters, those who are away and, next to them, the placement slip of
 * whoever is named in the address. Opening, switching and closing the slip all go through one
 * function that changes the address; the new address then renders the slip and tells the list
 * which row to mark. When the slip closes, focus goes back to the row it belonged to. The groups
 * panel replaces the Away section while the party is split, and both it and the slip are loaded
 * only when needed.
 */
import { useLocation, useNavigate } from '@tanstack/react-router'
import { Plus } from 'lucide-react'
import { type ReactNode, Suspense, useDeferredValue, useEffect, useRef } from 'react'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { partyStandpoints } from '#model/rules/party/group-members.ts'
import { awayCharacters } from '#model/rules/party/group-summaries.ts'
import { isPartySplit, standpointOf } from '#model/rules/party/party-groups.ts'
import { OverflowMenu } from '#shell/frame/overflow-menu.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { AwayList } from '../groups/away-list.tsx'
import { SamplePeople } from '../sample-people.tsx'
import { ProfileRow } from './profile-row.tsx'
import { LeftBehindPlayers, OwnPossessions, ShutOutPlayers } from './shut-out-players.tsx'
import { usePartyReadouts } from './use-party-readouts.ts'
import './profiles.css'

/** Few parties are split: what tells of groups loads when one is. */
const PartyGroupsPanel = lazyPart(async () => (await import('../groups/party-groups-panel.tsx')).PartyGroupsPanel)
/**
 * Loaded with the first slip that is opened. It has its own Suspense below, so the list stays in
 * sight meanwhile.
 */
const CharacterPlacementPanel = lazyPart(
  async () => (await import('../placement/character-placement-panel.tsx')).CharacterPlacementPanel,
)

interface PartyCharactersProps {
  table: CampaignTable
  characters: readonly Purse[]
  /**
   * When false, the whole page part is hidden and the list is taken out, but an open slip stays
   * mounted.
   */
  isShown: boolean
  /** Stands in their place while nobody is in the party. */
  children: ReactNode
  isLocked: boolean
  onAdd: () => void
  onAward: () => void
  onInventory: (purseId: string) => void
}

/** Who travels together, and beside them the slip that says where somebody is. */
export function PartyCharacters({ table, isShown, children, ...rest }: PartyCharactersProps) {
  const { placedId, place } = usePlacement()
  // Deferred: when the party splits, the list stays in sight until the groups have loaded.
  const isSplit = useDeferredValue(isPartySplit(table))
  // The list can take focus by script but not by tabbing, as its tabIndex is -1. That makes it the
  // place to fall back to when no row can be focused.
  const list = useRef<HTMLDivElement>(null)
  // Whose slip was open at the last change. A ref, because by the time the slip has closed the
  // address no longer says whose it was, and remembering it needs no render.
  const lastId = useRef(placedId)
  // Gives focus back when the slip closes. From 'ben' to undefined, it looks for the row marked
  // 'ben' and focuses the first button in it. From 'ben' to 'ana' it only remembers 'ana', and on
  // a first render without a slip it does nothing, so focus isn't taken from elsewhere.
  useEffect(() => {
    const before = lastId.current
    lastId.current = placedId
    if (placedId !== undefined || before === undefined) return
    // Rows are found by their data-placement mark, and compared in code, so an id needs no
    // escaping as it would in a selector. Any row that should get focus back has to carry the mark
    // and contain a button.
    const rows = list.current?.querySelectorAll<HTMLElement>('[data-placement]') ?? []
    const row = Array.from(rows).find(({ dataset }) => dataset.placement === before)
    row?.querySelector('button')?.focus()
    // Whoever left the party may be folded away.
    if (!list.current?.contains(document.activeElement)) list.current?.focus({ preventScroll: true })
  }, [placedId])
  return (
    <div hidden={!isShown} className="profile-book">
      <div ref={list} tabIndex={-1} className="profile-list">
        {isShown && (
          // Together: the groups would push away what is in use already.
          <Suspense fallback={null}>
            {isSplit && <PartyGroupsPanel onPlacement={place} />}
            {rest.characters.length > 0 ? (
              <Profiles {...rest} table={table} placedId={placedId} onPlacement={place} />
            ) : (
              children
            )}
            {!isSplit && <Away table={table} onPlacement={place} />}
          </Suspense>
        )}
      </div>
      {/* It stays while another section is looked at, and with it what was typed there. */}
      {placedId !== undefined && (
        <Suspense fallback={null}>
          <CharacterPlacementPanel selectedId={placedId} onSelect={place} onClose={() => place()} />
        </Suspense>
      )}
    </div>
  )
}

/** In the address, so that a phone's way back leads from the slip to the list. */
function usePlacement() {
  // Undefined means no slip is open. The search isn't checked here, so the value can be an id that
  // belongs to nobody.
  const placedId = useLocation({ select: ({ search }) => (search as { placement?: string }).placement })
  const navigate = useNavigate()
  const changeSearch = useChangeSearch()
  // Opens the slip for an id and closes it without one. Going from one open slip to another takes
  // the first branch; opening and closing take the second.
  const place = (placement?: string) => {
    // What was typed for somebody outlives a look at somebody else.
    if (placement !== undefined && placedId !== undefined) return changeSearch({ placement })
    // Keeps the scroll position, since the slip lies beside a list that should not jump.
    return void navigate({
      to: '.',
      // Keeps the rest of the search and returns to the characters section, as a slip may be
      // closed while another section is in view.
      search: (now) => ({ ...now, section: 'characters', placement }),
      resetScroll: false,
    })
  }
  return { placedId, place }
}

/**
 * What the list needs from the page, without what only decides whether it is shown or what
 * replaces it.
 */
interface ProfilesProps extends Omit<PartyCharactersProps, 'isShown' | 'children'> {
  /**
   * May also be 'anybody', which the party's menu uses to open the slip without choosing a
   * character. It marks no row, and on closing, focus goes to the list itself.
   */
  placedId: string | undefined
  onPlacement: (purseId: string) => void
}

function Profiles({ table, characters, placedId, isLocked, onAdd, onAward, onPlacement, onInventory }: ProfilesProps) {
  // Read once for the whole list and matched by purse id below. A character without a readout
  // still gets a row, with undefined in its place.
  const readouts = usePartyReadouts()
  return (
    <section aria-labelledby="party-profiles">
      <div className="section-head profile-head">
        <h2 className="heading" id="party-profiles">
          Characters
        </h2>
        <p className="small hint">{characters.length} in the party</p>
        <span className="actions">
          <Button variant="secondary" className="profile-award" disabled={isLocked} onClick={onAward}>
            <span>
              Award XP<span> or milestones</span>
            </span>
          </Button>
          <OverflowMenu
            label="More for the party"
            items={[
              { label: 'Character locations & downtime', onSelect: () => onPlacement('anybody') },
              { label: 'All character sheets', href: '/characters' },
              { label: 'Manage members & permissions', href: '/share' },
            ]}
          />
        </span>
      </div>
      <SamplePeople />
      <LeftBehindPlayers />
      <ShutOutPlayers />
      <OwnPossessions />
      <ul className="profiles">
        {characters.map((purse) => (
          <ProfileRow
            key={purse.id}
            table={table}
            purse={purse}
            readout={readouts.find(({ purseId }) => purseId === purse.id)}
            isLocked={isLocked}
            isPlaced={purse.id === placedId}
            onPlacement={() => onPlacement(purse.id)}
            onInventory={() => onInventory(purse.id)}
          />
        ))}
      </ul>
      <Button variant="ghost" className="mt-3" onClick={onAdd}>
        <Plus className="ico" aria-hidden /> Add characters & party funds
      </Button>
    </section>
  )
}

/**
 * The table comes in as a prop, so this section and the list above it are drawn from the same
 * state.
 */
interface AwayProps {
  table: CampaignTable
  onPlacement: (purseId: string) => void
}

function Away({ table, onPlacement }: AwayProps) {
  // At sea, the whole party may be aboard without a group.
  const [home] = partyStandpoints(table)
  // Whoever stands where the party does isn't away, even if they count as outside it: a party that
  // went aboard together would otherwise be listed here in full.
  const away = awayCharacters(table).filter(({ id }) => standpointOf(table, id) !== home)
  // People of the world count too, so the section with its link to them appears even when no
  // character is away.
  const people = readWorld(table.journal.world).npcs.length
  if (away.length === 0 && people === 0) return null
  // Lets the folded line tell who is inside: Ben on downtime and Cleo without it read "Ben, on
  // downtime · Cleo", followed by the number of people if there are any.
  const hints = away.map((purse) => `${purse.name}${characterPlacement(table, purse).downtime ? ', on downtime' : ''}`)
  if (people > 0) hints.push(`${countOf(people, 'person', 'people')} in People & NPCs`)
  return (
    <FoldSection look="line" title="Away" hint={hints.join(' · ')}>
      {away.length > 0 && <AwayList table={table} people={away} onPlacement={onPlacement} />}
      <ArrowLink href="/features/npcs" className="justify-self-start">
        People & NPCs
      </ArrowLink>
    </FoldSection>
  )
}
