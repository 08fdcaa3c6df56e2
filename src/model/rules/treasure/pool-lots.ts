import { remembered } from '../../base/remembered.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { type LootClaims, type PoolClaim, readLootClaims } from '../../records/treasure/loot-claims.ts'
import { isNpcCharacter } from '../party/character-placement.ts'
import { partyFunds } from '../party/party-funds.ts'
import { splitRecipientProblem } from '../splits/plan-coin-split.ts'

const byName = new Intl.Collator('en', { numeric: true })
const byBaseName = new Intl.Collator('en', { numeric: true, sensitivity: 'base' })

const pooled = remembered((holdings: readonly Holding[]) =>
  holdings.filter(({ pool, quantity }) => pool !== undefined && quantity > 0),
)

/** What lies in the treasure pool, fund by fund in the order of the purses, each by name. */
export function poolLots(table: CampaignTable): Holding[] {
  const lots = pooled(table.holdings)
  if (lots.length === 0) return []
  const funds = new Set(partyFunds(table).map(({ id }) => id))
  return table.purses
    .filter(({ id }) => funds.has(id))
    .flatMap(({ id }) =>
      lots.filter(({ purseId }) => purseId === id).toSorted((a, b) => byName.compare(a.name, b.name) || byId(a, b)),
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
  return byBaseName.compare(a.name, b.name) || byId(a, b)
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
