/*
 * Draws Home for a player: the own characters, what happened while they were away, then tips,
 * links and services. PlayerHome holds the content back until the ledger is ready or has failed.
 * HomeContent then picks the characters that this seat may open and gives each a card, which finds
 * its ship or group in the same table. Nothing here changes the table; the cards and links only
 * read it and lead elsewhere.
 */
import { useMemo } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useLedgerState, useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { voyageDay } from '#estates/ships/voyages/voyage-days.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { isOpenVoyage } from '#model/records/fleet/voyage.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { readyLevel } from '#model/rules/characters/experience.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { isApart, isPartySplit, standpointOf } from '#model/rules/party/party-groups.ts'
import { isSheetClosed } from '#model/rules/party/can-view-sheet.ts'
import { isAwayFromPlaces } from '#model/rules/services/presence.ts'
import { NoCharacter } from '#party/no-character.tsx'
import { RoomStatusLine } from '#shell/connection/room-status-line.tsx'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { characterSheetHref, propertyAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { HitPointMeter } from '#ui/hit-point-meter.tsx'
import { Person } from '#ui/icons/person.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { GuideOffer } from '../guide/guide-offer.tsx'
import { normalizeDeskPins } from '../pins/desk-pins.ts'
import { PinLinks } from '../pins/pin-links.tsx'
import { JoinTips } from './join-tips.tsx'
import { awayScope } from './away-news.ts'
import { SinceYouWereAway } from './since-you-were-away.tsx'
import './home.css'

/** It knows all that can be told of a quest. */
const QuestsToCome = () => <span className="link">Quest log</span>
/**
 * Imported on its own, so that Home can be drawn before the quest code has arrived; until then the
 * plain label stands in its place.
 */
const QuestGlances = lazyPart(
  async () => (await import('#encounters/quests/quest-glances.tsx')).QuestGlances,
  QuestsToCome,
)

const CampaignToolLinks = lazyPart(
  async () => (await import('#shell/features/campaign-tool-links.tsx')).CampaignToolLinks,
  'Loading…',
)

/**
 * Worked out once as the module loads, from no pins of the player's own, so it doesn't depend on
 * the table or the seat.
 */
const services = normalizeDeskPins([], 'player')

/** Where a player begins: the own characters, what was decided meanwhile, and the way to everything else. */
export function PlayerHome() {
  // A fault ends the waiting just as readiness does: the content holds the line that shows the
  // error, and without this the player would look at the loading text for good.
  const { ready, fault } = useLedgerState()
  const { joined } = useRoomLink()
  return (
    <>
      <FeatureHeader
        title="Home"
        subtitle={
          joined && (
            <div className="home-room">
              <RoomStatusLine always />
            </div>
          )
        }
        primary={<GuideOffer />}
        className="home-place"
      />
      <div className="content">
        {/* Together: what is read later would push away what can be pressed already. */}
        {ready || fault ? <HomeContent /> : <Waits>Loading your campaign…</Waits>}
      </div>
    </>
  )
}

function HomeContent() {
  const { ready, fault } = useLedgerState()
  const table = useTable()
  const { purseIds } = useSeat()
  const room = useRoomState()
  // A seat may also hold party funds, and a sheet may be closed to the player; both are left out.
  // Without a table the list is empty. The memo keeps the same array until the table or the seat's
  // purses change.
  const characters = useMemo(
    () =>
      table?.purses.filter(
        (purse) => purse.kind === 'character' && purseIds.includes(purse.id) && !isSheetClosed(table, purse),
      ) ?? [],
    [table, purseIds],
  )
  // Undefined if the player has no character to show, which also leaves out the news, the tips and
  // the quests. The notice about having no character waits for readiness as well, so that a failed
  // load isn't taken for an empty seat.
  const [first] = characters
  // Campaign and seat also make the key of the news section, so a change of either mounts it
  // afresh instead of carrying its state over to another player's news.
  const scope = awayScope(room, purseIds)
  return (
    <div className="home">
      <div className="home-mines">
        <ErrorLine>{fault}</ErrorLine>
        {ready && !first && <NoCharacter />}
        {table && characters.map((purse) => <OwnCharacter key={purse.id} purse={purse} table={table} />)}
      </div>
      {table && first && (
        <SinceYouWereAway key={`${scope.campaign}.${scope.seatId}`} table={table} mine={purseIds} scope={scope} />
      )}
      <div className="home-more">
        {first && <JoinTips sheetHref={characterSheetHref(first.id)} />}
        <nav className="home-ways" aria-label="More">
          {first && <QuestGlances />}
          <ArrowLink href="/share">Campaign, messages & session status</ArrowLink>
          <FeatureLink feature="downtime">Time & downtime</FeatureLink>
        </nav>
        <section aria-label="Player features" className="mb-3">
          <h2 className="caps mb-2">Your services</h2>
          <PinLinks pins={services} deskRole="player" size={40} />
        </section>
        {/* A phone has no room for the list that stands beside the page on wide screens. */}
        <FoldSection title="All features" hint="Factions, finances, people and everything else.">
          <CampaignToolLinks />
        </FoldSection>
      </div>
    </div>
  )
}

/** The ship on which somebody is, and how far it has come; those who share it find it by its name. */
function AboardShip({ table, shipId, name }: { table: CampaignTable; shipId: string; name: string }) {
  // The name becomes a link only if the ship is among the holdings of this table. Otherwise it is
  // plain text, as for a ship that the placement names but the table doesn't list.
  const { vessels, voyages } = readFleet(table.journal.fleet)
  const sails = vessels.some(({ propertyId, mode }) => propertyId === shipId && mode === 'sailing')
  // An open voyage counts only while the vessel is in sailing mode. Otherwise there is no voyage
  // here, and the port and the day are left out together.
  const voyage = voyages.find((one) => sails && one.propertyId === shipId && isOpenVoyage(one))
  const port = voyage && locationLabel(readMarket(table.journal.market), voyage.destinationId)
  return (
    <p className="small">
      Aboard{' '}
      {findById(table.holdings, shipId) ? (
        <TextLink href={`/features/properties#${propertyAnchorId(shipId)}`}>{name}</TextLink>
      ) : (
        name
      )}
      {voyage && ` · to ${port}, ${voyageDay(voyage)}`}
    </p>
  )
}

/** What the DM may have decided while the player was away; a party that stays together is where everybody is. */
function Whereabouts({ table, purse }: { table: CampaignTable; purse: Purse }) {
  // Checked before the groups, since somebody on downtime is away from the party, and the place of
  // a group would mislead.
  if (isAwayFromPlaces(table, purse)) return <p className="small">On downtime, away from the party</p>
  const standpoint = standpointOf(table, purse.id)
  // Nothing is said while the party is together. A missing standpoint has to be ruled out before
  // the group's name and place are looked up with it.
  if (!isPartySplit(table) || standpoint === undefined || isApart(standpoint)) return null
  return (
    <p className="small">
      Group: {groupBadge(table, standpoint).name} · {groupPlaceLabel(table, standpoint)}
    </p>
  )
}

function OwnCharacter({ purse, table }: { purse: Purse; table: CampaignTable }) {
  // The second default reads the id bound just before it, so the order of the two matters. A name
  // that comes with the placement wins over that of the holding; with neither, the card shows the
  // whereabouts instead of a ship.
  const { shipId = '', shipName = findById(table.holdings, shipId)?.name } = characterPlacement(table, purse)
  const sheet = characterSheetView(purse, [], importedSheetOf(table, purse.id))
  // Hit points are marked as a loss below a third of the maximum: of 30, 9 is marked since 27 <
  // 30, but 10 is not. Without a maximum above 0 a dash stands there and the meter is left out,
  // which also spares it a division by zero.
  const { species, classes, hp, maxHp, ac, portrait } = sheet
  // Null means that no new level is due, which is why the card compares with null and doesn't test
  // for a truthy number.
  const ready = readyLevel(sheet)
  return (
    <article className="home-mine">
      <Person name={purse.name} portrait={portrait} />
      <div>
        <p className="small hint">Your character</p>
        <h2 className="heading">{purse.name}</h2>
        <p className="small hint">{[species, classes].filter(Boolean).join(' · ')}</p>
        {ready !== null && <strong className="small gain">Ready to level up: level {ready}</strong>}
        {shipName ? (
          <AboardShip table={table} shipId={shipId} name={shipName} />
        ) : (
          <Whereabouts table={table} purse={purse} />
        )}
      </div>
      <div className="home-vitals">
        <div>
          <span className="small hint">HP </span>
          <strong className={maxHp > 0 && hp * 3 < maxHp ? 'loss' : undefined}>
            {maxHp > 0 ? (
              <>
                {hp}
                <span className="hint text-lg">/{maxHp}</span>
              </>
            ) : (
              '—'
            )}
          </strong>
          {maxHp > 0 && <HitPointMeter hp={hp} max={maxHp} />}
        </div>
        <span className="read-aloud"> · </span>
        <span>
          <span className="small hint">AC </span>
          <strong>{ac}</strong>
        </span>
        <span className="read-aloud"> · </span>
        <Worth copper={coinsToCopper(purse.coins)} />
      </div>
      <ArrowLink href={characterSheetHref(purse.id)}>Open character sheet</ArrowLink>
    </article>
  )
}
