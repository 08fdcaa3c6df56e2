import { compareNames } from '../../base/compare-names.ts'
import { unfrozen } from '../../base/frozen.ts'
import { remembered } from '../../base/remembered.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { lootChoices, type LootClaims, type PoolClaim, readLootClaims } from '../../records/treasure/loot-claims.ts'
import { isNpcCharacter } from '../party/character-placement.ts'
import { defaultPartyFundId, partyFundIds, partyFunds } from '../party/party-funds.ts'
import { splitRecipientProblem } from '../splits/plan-coin-split.ts'

const pooled = remembered((holdings: readonly Holding[]) =>
  unfrozen(holdings).filter(({ pool, quantity }) => pool !== undefined && quantity > 0),
)

/** How choices and methods are called wherever they are named. */
export const lootClaimLabels = { need: 'Need', greed: 'Greed', pass: 'Pass', dm: "DM's choice" } as const

export const lootMethodLabels = {
  manual: 'one at a time',
  random: 'random among Need, then Greed',
  'round-robin': 'round-robin',
} as const

/** Who rolled for what several characters wanted. */
export const rollerNames = { manual: 'Pen & Paper', server: 'server', local: 'DM device' } as const

/** What lies in the treasure pool, fund by fund in the order of the purses, each by name. */
export function poolLots(table: CampaignTable): Holding[] {
  const lots = pooled(table.holdings)
  if (lots.length === 0) return []
  const funds = partyFundIds(table)
  return table.purses
    .filter(({ id }) => funds.has(id))
    .flatMap(({ id }) =>
      lots.filter(({ purseId }) => purseId === id).toSorted((a, b) => compareNames(a.name, b.name) || byId(a, b)),
    )
}

/** Why a purse can't claim anything in the pool, or null. */
export function claimantProblem(table: CampaignTable, purse: Purse | undefined): string | null {
  if (!purse) return 'This character no longer exists.'
  if (purse.kind !== 'character' || isNpcCharacter(table, purse))
    return 'Only party player characters claim treasure-pool items. The DM can still give items to NPCs.'
  const problem = splitRecipientProblem(table, purse, 'player')
  return problem?.replace('Review the split again.', 'Review the pool again.') ?? null
}

/** The order in which characters stand at every lot. */
export function compareClaimants(a: Pick<Purse, 'id' | 'name'>, b: Pick<Purse, 'id' | 'name'>): number {
  return compareNames(a.name, b.name) || byId(a, b)
}

export function poolClaimants(table: CampaignTable): Purse[] {
  return table.purses.filter((purse) => claimantProblem(table, purse) === null).toSorted(compareClaimants)
}

/** What is marked on a lot by those who may claim now: whoever is away counts again on coming back. */
export function lotClaims(
  table: CampaignTable,
  holdingId: string,
  { claims }: LootClaims = readLootClaims(table.journal.lootClaims),
): PoolClaim[] {
  const marks = claims.filter((claim) => claim.holdingId === holdingId)
  if (marks.length === 0) return []
  return poolClaimants(table).flatMap(({ id }) => marks.find(({ purseId }) => purseId === id) ?? [])
}

/** "2 Need, 1 Greed, 1 not yet". */
export function lotClaimSummary(table: CampaignTable, holdingId: string): string {
  const marks = lotClaims(table, holdingId)
  const counts = lootChoices.map((choice) => [
    marks.filter((claim) => claim.choice === choice).length,
    lootClaimLabels[choice],
  ])
  return [...counts, [poolClaimants(table).length - marks.length, 'not yet']]
    .filter(([count]) => count !== 0)
    .map(([count, label]) => `${count} ${label}`)
    .join(', ')
}

/** The fund that something goes into the pool of: the chosen one if it still is one, else the campaign's usual one. */
export function poolFundFor(table: CampaignTable, fundId?: string): string | undefined {
  return partyFunds(table).some(({ id }) => id === fundId) ? fundId : defaultPartyFundId(table)
}
