import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { factionPricePercent } from '#model/rules/factions/faction-prices.ts'
import { factionStanding, partyFactionTier } from '#model/rules/factions/party-standing.ts'
import { signedPercentText } from '#model/rules/prices/price-breakdown.ts'
import { Person } from '#ui/icons/person.tsx'
import { PlayerFavorMarket } from './favors/player-favor-market.tsx'
import { RenownMeter } from './renown-meter.tsx'
import { useFactionData, useFactionShops } from './use-faction-data.ts'

/** How the factions that the player knows regard the player's characters. */
export function PlayerFactions() {
  const { purseIds } = useSeat()
  const { factions, characters } = useFactionData()
  const own = characters.filter(({ id }) => purseIds.includes(id))
  if (factions.length === 0)
    return (
      <p className="hint">No factions have taken notice of the party yet. Your DM reveals them as you meet them.</p>
    )
  return (
    <>
      <p className="hint faction-words">
        Renown is how a faction regards you, from Vilified to Idolized. The party's attitude (the middle score of the
        party's characters) sets prices at the shops the faction controls. Favor is earned as your renown rises.
      </p>
      {factions.map((faction) => (
        <KnownFaction key={faction.id} faction={faction} characters={own} />
      ))}
    </>
  )
}

function KnownFaction({ faction, characters }: { faction: Faction; characters: readonly Purse[] }) {
  const { id, name, description, tiers } = faction
  const tierId = useLedgerValue((table) => partyFactionTier(table, faction).tier.id)
  return (
    <section className="faction" aria-labelledby={`faction-${id}`}>
      <h2 id={`faction-${id}`} className="heading">
        {name}
      </h2>
      {description && <p className="faction-words">{description}</p>}
      <div className="renown-list">
        {characters.map((purse) => {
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
        <RenownMeter tiers={tiers} tierId={tierId} label="Party's attitude" />
      </div>
      {tierId && <PricesAtShops faction={faction} tierId={tierId} />}
      <PlayerFavorMarket faction={faction} characters={characters} />
    </section>
  )
}

/** What the party's standing does at the shops that the player knows. */
function PricesAtShops({ faction, tierId }: { faction: Faction; tierId: string }) {
  const shops = useFactionShops(faction)
  const [first] = shops
  if (!first) return null
  const names = shops.map((shop) => shop.name).join(', ')
  const change = signedPercentText(factionPricePercent(faction, first.id, tierId))
  return (
    <p className="small">
      Prices at {names}: <strong className="figure">{change}</strong>
      {shops.length > 1 && ' (some shops may differ)'}. Why this price? shows it.
    </p>
  )
}
