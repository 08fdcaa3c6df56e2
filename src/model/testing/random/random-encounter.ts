/*
 * Draws the coins and loot of a fight and who gets them, and half the time a request for
 * experience as well. One number decides beforehand which single thing is wrong, and each part
 * compares itself with it.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { newLootRow } from '../../records/encounters/encounter-loot.ts'
import { type Encounter, newEncounter } from '../../records/encounters/encounter.ts'
import type { EncounterXpRequest } from '../../records/encounters/encounter-xp-request.ts'
import { partyFunds } from '../../rules/party/party-funds.ts'
import { eligibleSplitRecipients } from '../../rules/splits/plan-coin-split.ts'
import type { Chance } from './chance.ts'

interface RandomAward {
  encounter: Encounter
  xp?: EncounterXpRequest
}

/** What the party found after a fight, with who receives it; every third time something is wrong with it. */
export function randomAward(table: CampaignTable, chance: Chance): RandomAward {
  // -1 matches no check. 0 gives loot to an unknown purse, 1 does so with the coins, 2 names a
  // wrong fund, 3 spoils the shares and 4 the receivers of experience. The last two show only when
  // experience is asked for.
  const fault = chance.below(3) === 0 ? chance.below(5) : -1
  const party = eligibleSplitRecipients(table, 'dm').map(({ id }) => id)
  const someone = () => chance.pick(table.purses)?.id ?? ''
  const purseIds = chance.some(party, 4)
  const coins = { cp: chance.below(40), sp: chance.below(9), ep: chance.below(3), gp: chance.below(50), pp: 0 }
  const loot = Array.from({ length: chance.below(5) }, (_, index) => {
    const isPooled = chance.below(3) === 0
    return {
      ...newLootRow(`loot-${index}`),
      quantity: 1 + chance.below(20),
      unitCopper: chance.below(900),
      ...(chance.below(3) === 0 && { name: 'Relic of Doom', unidentified: { name: 'Old bone' } }),
      ...(isPooled ? { pool: true } : { purseId: fault === 0 ? 'gone' : someone() }),
    }
  })
  // Coins can be split only if somebody was drawn to share them; otherwise one purse takes all.
  const isSplit = chance.below(2) === 0 && purseIds.length > 0
  const whole: Encounter = {
    ...newEncounter(),
    name: 'Ambush',
    coins,
    loot,
    ...(isSplit
      ? { coinSplit: { purseIds: fault === 1 ? ['gone'] : purseIds, remainderRule: 'party-fund' } }
      : { coinPurseId: fault === 1 ? 'gone' : someone() }),
    ...(fault === 2 && { poolFundId: partyFunds(table)[0] ? 'gone' : 'fund' }),
  }
  if (chance.below(2)) return { encounter: whole }
  const total = 1 + chance.below(500)
  // The first receiver gets everything and the others 0, so the shares add up to the total. With
  // fault 3 they miss it by one: 101, 0, 0 for a total of 100.
  const shares = purseIds.map((_, index) => (index === 0 ? total + Number(fault === 3) : 0))
  const xp = {
    unit: 'xp',
    purseIds: fault === 4 ? ['gone'] : purseIds,
    total,
    ...(chance.below(2) && { shares }),
  } as const
  return { encounter: whole, xp }
}
