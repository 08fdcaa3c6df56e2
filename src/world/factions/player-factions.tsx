/*
 * Shows a player the factions they know as a board, with one of them open beside it when the given
 * id matches. The open faction's record gathers the renown and Favor of the player's own
 * characters, the party's attitude, shop prices and the Favor market. Which faction is open is
 * held by the parent and changed through its open callback, where a call without an id closes the
 * record.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ListWithRecord, RecordHead } from '#ui/lists/list-with-record.tsx'
import { FactionBoard, ShopPrices } from './faction-board.tsx'
import type { FactionsProps } from './factions-screen.tsx'
import { PlayerFavorMarket } from './favors/player-favor-market.tsx'
import { LadderEnds, RenownMeter } from './renown-meter.tsx'
import { type FactionView, useFactionData, useFactionViews } from './use-faction-data.ts'

/** How the factions that the player knows regard the party and the player's characters. */
export function PlayerFactions({ openId, open }: FactionsProps) {
  // The seat's purse ids narrow all characters down to the player's own before they reach the
  // record, so the standings and the Favor market there offer nobody else's.
  const { purseIds } = useSeat()
  const { characters } = useFactionData()
  const views = useFactionViews()
  // An id that matches none of the views, such as that of a faction the player doesn't see, leaves
  // this undefined. The board then shows with no record open, and the explanation of renown
  // appears below it.
  const view = views.find(({ faction }) => faction.id === openId)
  if (views.length === 0)
    return (
      <p className="hint">No factions have taken notice of the party yet. Your DM reveals them as you meet them.</p>
    )
  return (
    <>
      <ListWithRecord
        name="Factions"
        openId={view?.faction.id}
        title={view?.faction.name}
        onClose={() => open()}
        list={<FactionBoard views={views} openId={view?.faction.id} onOpen={open} />}
      >
        {view && (
          <KnownFaction
            view={view}
            characters={characters.filter(({ id }) => purseIds.includes(id))}
            onClose={() => open()}
          />
        )}
      </ListWithRecord>
      {!view && (
        <div className="border-t border-ruled">
          <FoldSection look="line" title="How renown works" hint="Renown, attitude and Favor">
            <p className="max-w-184">
              Renown is how a faction regards you, from Vilified to Idolized. The party's attitude (the middle score of
              the party's characters) sets prices at the shops the faction controls. Favor is earned as your renown
              rises.
            </p>
          </FoldSection>
        </div>
      )}
    </>
  )
}

interface KnownFactionProps {
  view: FactionView
  characters: readonly Purse[]
  onClose: () => void
}

/**
 * The party's row gets only a tier and no score, so its meter shows the tier's name without a
 * number, while each character's row shows the exact renown. Prices are left out when the faction
 * sets none.
 */
function KnownFaction({ view: { faction, tier, prices }, characters, onClose }: KnownFactionProps) {
  const { name, description, tiers } = faction
  return (
    <>
      <RecordHead title={name} onClose={onClose}>
        {description && <p className="whitespace-pre-line">{description}</p>}
      </RecordHead>
      <div>
        <ul className="faction-standings">
          {characters.map((purse) => {
            // Read per character, since each has a separate standing: one with 10 renown and 4
            // Favor gets a meter at 10 with “4 Favor” beside it. The label names the character
            // only if there are several.
            const { renown, favor } = factionStanding(faction, purse.id)
            return (
              <RenownMeter
                key={purse.id}
                tiers={tiers}
                score={renown}
                label={characters.length > 1 ? `${purse.name}'s renown` : 'Your renown'}
                detail={`${favor} Favor`}
                face={<Person name={purse.name} portrait={purse.portrait} />}
              />
            )
          })}
          <RenownMeter tiers={tiers} tierId={tier.id} label="Party's attitude" />
        </ul>
        <LadderEnds tiers={tiers} />
      </div>
      {prices.length > 0 && (
        <div>
          <ShopPrices prices={prices} />
          <p className="small hint">“Why this price?” shows it at each shop.</p>
        </div>
      )}
      <PlayerFavorMarket faction={faction} characters={characters} />
    </>
  )
}
