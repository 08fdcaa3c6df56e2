import { compareNames } from '../../base/compare-names.ts'
import { clamp } from '../../base/clamp.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type Combatant, isFoe, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { locationLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { awardSheet, characterSheetView, importedSheetOf, isBlankSheet } from '../characters/character-sheet-view.ts'
import { withHitPoints } from '../characters/hit-points.ts'
import { initiativeBonus } from '../characters/trained-bonus.ts'
import { characterLocationId } from '../party/character-location.ts'
import { isInParty } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'
import { groupIsWithin, partyGroupIds } from '../party/party-groups.ts'
import { isSampleCharacter, leftAside } from '../party/sample-characters.ts'

/** A character in a fight, as the sheet tells. Tokens on maps find them by their purse's id, too. */
export function characterCombatant(table: Pick<CampaignTable, 'sheets'>, purse: Purse) {
  const sheet = characterSheetView(purse, [], importedSheetOf(table, purse.id))
  const blank = newCustomEnemy(purse.id)
  const name = purse.name.slice(0, 120).trim()
  const { ac } = sheet
  // A sheet that nobody filled in has none.
  const { hp, maxHp } = sheet.maxHp > 0 ? sheet : blank
  const bonus = clamp(initiativeBonus(sheet), -100, 100)
  return {
    ...blank,
    name,
    side: 'ally',
    ...(purse.control !== 'npc' && { isPlayed: true }),
    hp,
    maxHp,
    ac,
    initiativeBonus: bonus,
    source: 'Character sheet',
    joinedAs: name,
    sheetHp: hp,
    sheetMaxHp: maxHp,
    sheetAc: ac,
    sheetInitiative: bonus,
  } satisfies Combatant
}

/**
 * What the sheet says beside the fight, which keeps its own count: other hit points, since many a player takes hits there,
 * temporary ones, which nothing else has, and what the player noted, such as a spell that the next hit may end.
 */
export function saidBySheet(purses: readonly Purse[], fighter: Pick<Combatant, 'id' | 'hp' | 'conditions'>) {
  const { sheet } = findById(purses, fighter.id) ?? {}
  const said = sheet && sheet.maxHp > 0 ? sheet : undefined
  return {
    saidHp: said?.hp === fighter.hp ? undefined : said,
    tempHp: said?.tempHp ?? 0,
    saidConditions: sheet?.conditions === fighter.conditions ? '' : (sheet?.conditions ?? ''),
  }
}

export function sheetNote({ saidHp, tempHp, saidConditions }: ReturnType<typeof saidBySheet>): string {
  const notes = [tempHp > 0 && `+${tempHp} temp`, saidHp && `sheet: ${saidHp.hp} HP`, saidConditions]
  return notes.filter(Boolean).join(' · ')
}

const { maxHp: unsaidHp, ac: unsaidAc } = newCustomEnemy('')

/**
 * Writes the hit points of a fight on the sheet, where that says other ones. What a spell gives beyond the sheet's maximum
 * stays in the fight, and a sheet of a player's profile stays as it is. One that nobody has filled in takes the maximum and
 * the armor class, too: the next fight would ask for them again.
 */
export function tellSheet(
  table: Pick<CampaignTable, 'purses' | 'sheets'>,
  { id, hp, maxHp, ac }: Pick<Combatant, 'id' | 'hp' | 'maxHp' | 'ac'>,
) {
  const purse = findById(table.purses, id)
  // With a sheet, the sample's people would be the party's own, and get a share of its coins for good.
  if (!purse || purse.sheetReadOnlyForDm || isSampleCharacter(purse)) return undefined
  const sheet = awardSheet(table, purse)
  // Whoever has no hit points there joined with those of somebody unknown.
  const said = sheet.maxHp > 0 ? sheet : { hp: unsaidHp, maxHp: unsaidHp }
  const isUnsaid = said.maxHp === unsaidHp && sheet.ac === unsaidAc && isBlankSheet(sheet)
  const whole = isUnsaid ? { maxHp, ac } : { maxHp: said.maxHp, ac: sheet.ac }
  const told = { ...whole, hp: Math.min(hp, whole.maxHp) }
  if (told.hp === said.hp && told.maxHp === said.maxHp) return undefined
  // Whoever fell has lost the temporary ones before.
  const tempHp = told.hp === 0 ? 0 : sheet.tempHp
  const sent = { before: sheet, sheet: { ...sheet, ...told, tempHp }, fromFight: true } as const
  return { kind: 'character' as const, purseId: id, ...sent }
}

/** Takes a hit from the temporary hit points, as far as they go: the fight doesn't count them. */
export function hitTempHp(purses: readonly Purse[], purseId: string, amount: number) {
  const { sheet, sheetReadOnlyForDm = false } = findById(purses, purseId) ?? {}
  if (!sheet || sheetReadOnlyForDm || sheet.tempHp === 0) return undefined
  const hit = withHitPoints(sheet, -Math.min(amount, sheet.tempHp))
  return { kind: 'character' as const, purseId, before: sheet, sheet: hit }
}

/**
 * The party's wounds that no sheet knows of. Where players count themselves, a sheet has no more than the fight. Whoever
 * fell and got up again in a fight that counts is still dying there, and whoever is whole in the fight has none: their
 * sheet was filled in meanwhile.
 */
export const untoldWounds = (table: Pick<CampaignTable, 'purses' | 'sheets'>, combatants: readonly Combatant[]) =>
  combatants.flatMap((one) => {
    const told = !isFoe(one) ? tellSheet(table, one) : undefined
    if (!told) return []
    const hasRisen = told.before.hp === 0 && one.hp !== (one.sheetHp ?? one.hp)
    const isHurt = one.hp < one.maxHp && told.sheet.hp < told.before.hp
    const isFilledIn = told.sheet.maxHp !== told.before.maxHp
    // Another maximum, such as a druid's as a bear: one of the two may count that form's hit points.
    const isOtherForm = one.maxHp !== told.sheet.maxHp
    // A player who counts there has also written what a potion healed, which the fight may not know of.
    const isCounted = isHurt && told.before.hp !== (one.sheetHp ?? told.before.hp)
    return hasRisen || isHurt || isFilledIn ? { ...one, told, isOtherForm, isChanged: isOtherForm || isCounted } : []
  })

/** Those who travel with the party and don't fight yet, without the dead and the sample's people. */
export function partyCombatants(table: CampaignTable, fighting: readonly Pick<Combatant, 'id'>[]): Combatant[] {
  const ids = new Set([...fighting, ...leftAside(table)].map(({ id }) => id))
  return table.purses
    .filter((purse) => purse.kind === 'character' && !ids.has(purse.id) && isInParty(table, purse))
    .map((purse) => characterCombatant(table, purse))
}

/** Players' characters who fight, though they left the party, are away or died: a fight that was prepared earlier has them. */
export function absentCombatants(table: CampaignTable, combatants: readonly Combatant[]): readonly Combatant[] {
  const party = partyCombatants(table, [])
  return combatants.filter(({ id, isPlayed }) => isPlayed && !findById(party, id))
}

/** Everybody else who could fight: first those whom the party would meet where it is, then place by place. */
export function otherCharacters(table: CampaignTable, fighting: readonly Pick<Combatant, 'id'>[]) {
  const ids = new Set(fighting.map(({ id }) => id))
  const market = readMarket(table.journal.market)
  const groupIds = partyGroupIds(table)
  const aside = leftAside(table)
  return table.purses
    .filter(
      (purse) =>
        purse.kind === 'character' &&
        !ids.has(purse.id) &&
        (!isInParty(table, purse) || aside.includes(purse)) &&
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
        compareNames(a.place, b.place) ||
        compareNames(a.purse.name, b.purse.name),
    )
}
