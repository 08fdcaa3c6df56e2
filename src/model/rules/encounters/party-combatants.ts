import { clamp } from '../../base/clamp.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type Combatant, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { locationLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { characterSheetView, importedSheetOf } from '../characters/character-sheet-view.ts'
import { characterLocationId } from '../party/character-location.ts'
import { isInParty } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'
import { groupIsWithin, partyGroupIds } from '../party/party-groups.ts'

const calledInFights = ({ name }: Purse) => name.slice(0, 120).trim()

/** The combatants by their characters' names of today, but for those whom the DM gave another one. */
export function withNamesOfToday(combatants: readonly Combatant[], purses: readonly Purse[]): readonly Combatant[] {
  const nameOf = ({ id, name, joinedAs }: Combatant) => {
    const purse = joinedAs === name ? findById(purses, id) : undefined
    return (purse && calledInFights(purse)) || name
  }
  if (combatants.every((combatant) => nameOf(combatant) === combatant.name)) return combatants
  return combatants.map((combatant) => ({ ...combatant, name: nameOf(combatant) }))
}

/** A character in a fight, as the sheet tells. Tokens on maps find them by their purse's id, too. */
export function characterCombatant(table: CampaignTable, purse: Purse): Combatant {
  const { hp, maxHp, ac, initiative } = characterSheetView(purse, [], importedSheetOf(table, purse.id))
  const blank = newCustomEnemy(purse.id)
  const name = calledInFights(purse)
  return {
    ...blank,
    name,
    joinedAs: name,
    side: 'ally',
    // A sheet that nobody filled in has none.
    ...(maxHp > 0 && { hp, maxHp }),
    ac,
    initiativeBonus: clamp(initiative, -100, 100),
    source: 'Character sheet',
  }
}

/** Those who travel with the party and don't fight yet. */
export function partyCombatants(table: CampaignTable, fighting: readonly Pick<Combatant, 'id'>[]): Combatant[] {
  const ids = new Set(fighting.map(({ id }) => id))
  return table.purses
    .filter((purse) => purse.kind === 'character' && !ids.has(purse.id) && isInParty(table, purse))
    .map((purse) => characterCombatant(table, purse))
}

/** Everybody else who could fight: first those whom the party would meet where it is, then place by place. */
export function otherCharacters(table: CampaignTable, fighting: readonly Pick<Combatant, 'id'>[]) {
  const ids = new Set(fighting.map(({ id }) => id))
  const market = readMarket(table.journal.market)
  const groupIds = partyGroupIds(table)
  return table.purses
    .filter(
      (purse) =>
        purse.kind === 'character' &&
        !ids.has(purse.id) &&
        !isInParty(table, purse) &&
        !isExchangeTreasury(table, purse.id),
    )
    .map((purse) => {
      const locationId = characterLocationId(table, purse)
      const isNear = groupIds.some((groupId) => groupIsWithin(table, groupId, locationId))
      return { purse, isNear, place: locationLabel(market, locationId) }
    })
    .toSorted(
      (a, b) =>
        Number(b.isNear) - Number(a.isNear) ||
        a.place.localeCompare(b.place) ||
        a.purse.name.localeCompare(b.purse.name),
    )
}
