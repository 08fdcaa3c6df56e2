import { compareNames } from '../../../base/compare-names.ts'
import { findById } from '../../../base/index-of-id.ts'
import { firstName, joinNames } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { isInParty } from '../../party/character-placement.ts'
import { isPartyPlayerCharacter } from '../party-characters.ts'
import type { LootReceipt } from './loot-line.ts'
import {
  betweenSessions,
  type LootPeriod,
  lootPeriodIndex,
  type LootPeriodIndex,
  type NotCountedLine,
} from './loot-periods.ts'

/** Who looks: the DM, or a player with these purses. */
export interface FairnessViewer {
  dm: boolean
  purseIds: readonly string[]
}

export interface Fraction {
  num: number
  den: number
}

export const wholeCampaign = 'campaign'

interface LootSum {
  coins: number
  items: number
  total: number
  unvalued: number
}

/** One character, and how it stands against the average. */
export interface FairnessRow extends LootSum {
  purseId: string
  name: string
  /** Exactly how far above the average; null for who isn't compared. */
  gap: Fraction | null
  /** The session in which a character joined that wasn't there from the beginning. */
  joined: number | null
  status: 'party' | 'away' | 'former'
  mine: boolean
}

export interface FairnessStanding {
  periods: readonly LootPeriod[]
  /** The period that is shown: a session's id, `between`, or `campaign`. */
  period: string
  rows: FairnessRow[]
  /** Shown apart: away, or no longer in the campaign. */
  others: FairnessRow[]
  compared: boolean
  sum: number
  coins: number
  items: number
  n: number
  unvalued: { purseId: string; units: number }[]
  unreadable: number
  /** For a player, the session from which on there are totals, unless it is the first. */
  fromSession: number | null
  sessionCount: number
}

/** The nearest whole number; halves go away from zero. */
export function roundFraction({ num, den }: Fraction): number {
  const size = Math.floor((2 * Math.abs(num) + den) / (2 * den))
  return num < 0 && size > 0 ? -size : size
}

/** The average as it is shown; halves go up. */
export function averageOf({ sum, n }: Pick<FairnessStanding, 'sum' | 'n'>): number {
  return Math.floor(sum / n + 0.5) || 0
}

/** Who got least, and how far they are behind the average: everybody but one, after the first ring of a campaign. */
export function furthestBehind({ rows, n }: Pick<FairnessStanding, 'rows' | 'n'>) {
  const [last] = rows
  const gap = last?.gap ? roundFraction(last.gap) : 0
  if (n < 2 || gap >= 0) return undefined
  const level = rows.filter(({ total }) => total === last?.total)
  return { names: joinNames(level.map(({ name }) => firstName(name, rows))), isOne: level.length === 1, copper: -gap }
}

const nothing: LootSum = { coins: 0, items: 0, total: 0, unvalued: 0 }

/** What receipts come to, by purse. */
function sumLootReceipts(receipts: readonly LootReceipt[]): Map<string, LootSum> {
  const sums = new Map<string, LootSum>()
  for (const { purseId, coins, items, unvalued } of receipts) {
    const sum = sums.get(purseId) ?? { ...nothing }
    sum.coins += coins
    sum.items += items
    sum.total += coins + items
    sum.unvalued += unvalued
    sums.set(purseId, sum)
  }
  return sums
}

/** How much loot each character received in a period, and how far each is from the average. */
export function computeFairnessStanding(
  table: CampaignTable,
  viewer: FairnessViewer,
  asked: string = wholeCampaign,
): FairnessStanding {
  const index = lootPeriodIndex(table)
  const { periods } = index
  const period = periods.some(({ key }) => key === asked) ? asked : wholeCampaign
  const sums = sumLootReceipts(receiptsIn(index, period))
  const { compared, apart } = whoIsShown(table, viewer, index, period)
  const readable = periods.filter(({ number, unavailable }) => number !== null && !unavailable)
  const firstNumber = readable[0]?.number ?? 1

  const rowOf = (purseId: string, status: 'party' | 'away'): FairnessRow => {
    const purse = findById(table.purses, purseId)
    const recorded = index.names.get(purseId) ?? index.party.get(period)?.find(({ id }) => id === purseId)?.name
    const joined = readable.find(({ key }) => index.party.get(key)?.some(({ id }) => id === purseId))?.number ?? 0
    return {
      purseId,
      name: purse?.name ?? recorded ?? 'Former character',
      ...(sums.get(purseId) ?? nothing),
      gap: null,
      joined: period === wholeCampaign && joined > firstNumber ? joined : null,
      status: purse || status === 'party' ? status : 'former',
      mine: viewer.purseIds.includes(purseId),
    }
  }
  const party = compared.map((id) => rowOf(id, 'party'))
  const others = apart.map((id) => rowOf(id, 'away')).toSorted(byName)
  const n = party.length
  const all = party.reduce((sum, { total }) => sum + total, 0)
  const rows = party
    .map((row) => ({ ...row, gap: { num: row.total * n - all, den: n } }))
    .toSorted((a, b) => a.total - b.total || byName(a, b))
  const summed = n > 0 ? rows : others.filter(({ mine }) => mine)
  const sumOf = (part: 'total' | 'coins' | 'items') => summed.reduce((sum, row) => sum + row[part], 0)
  return {
    periods,
    period,
    rows,
    others,
    compared: n > 0,
    sum: sumOf('total'),
    coins: sumOf('coins'),
    items: sumOf('items'),
    n,
    unvalued: summed.flatMap(({ purseId, unvalued: units }) => (units > 0 ? { purseId, units } : [])),
    unreadable: periods.filter(({ unavailable }) => unavailable === 'unreadable').length,
    fromSession: !viewer.dm && firstNumber > 1 ? firstNumber : null,
    sessionCount: periods.filter(({ number }) => number !== null).length,
  }
}

/** The session from which on a player who joined later has totals: the next one, if none of those that were is theirs. */
export function ownStart(
  { fromSession, periods, sessionCount }: Pick<FairnessStanding, 'fromSession' | 'periods' | 'sessionCount'>,
  { dm }: Pick<FairnessViewer, 'dm'>,
): number | null {
  const missed = periods.filter(({ number, unavailable }) => number !== null && unavailable === 'not-seated').length
  return fromSession ?? (!dm && sessionCount > 0 && missed === sessionCount ? sessionCount + 1 : null)
}

function byName(a: { name: string }, b: { name: string }): number {
  return compareNames(a.name, b.name)
}

function receiptsIn({ receipts }: LootPeriodIndex, period: string) {
  return period === wholeCampaign ? receipts : receipts.filter((receipt) => receipt.period === period)
}

/** Who is compared, and who is shown apart: players away from the party see nobody but their own. */
function whoIsShown(
  table: CampaignTable,
  { dm, purseIds }: FairnessViewer,
  index: LootPeriodIndex,
  period: string,
): { compared: string[]; apart: string[] } {
  const characters = table.purses.filter((purse) => isPartyPlayerCharacter(table, purse))
  const here = characters.filter((purse) => isInParty(table, purse)).map(({ id }) => id)
  const exists = (id: string) => findById(table.purses, id) !== undefined
  const thenParty =
    period === wholeCampaign || period === betweenSessions ? undefined : index.party.get(period)?.map(({ id }) => id)
  const travels = dm || here.some((id) => purseIds.includes(id))
  const compared = travels ? (thenParty?.filter((id) => dm || exists(id)) ?? here) : []
  const isApart = (id: string) => !compared.includes(id)
  const own = characters.filter(({ id }) => dm || purseIds.includes(id)).map(({ id }) => id)
  const receivers = new Set(dm ? receiptsIn(index, period).map(({ purseId }) => purseId) : [])
  const former = [...receivers].filter((id) => !exists(id) && index.everEligible.has(id))
  return { compared, apart: [...own, ...former].filter(isApart) }
}

/** A character's loot, session by session, the newest first. */
export interface CharacterReceipts {
  groups: { period: LootPeriod; receipts: LootPeriodIndex['receipts'] }[]
  /** What else its ledger tells; null for who may not know. */
  others: NotCountedLine[] | null
}

export function characterLootReceipts(
  table: CampaignTable,
  viewer: FairnessViewer,
  purseId: string,
  asked: string = wholeCampaign,
): CharacterReceipts {
  const { rows, others: apart, period } = computeFairnessStanding(table, viewer, asked)
  if (![...rows, ...apart].some((row) => row.purseId === purseId)) return { groups: [], others: null }
  const index = lootPeriodIndex(table)
  const isAsked = (line: { period: string }) => period === wholeCampaign || line.period === period
  const receipts = index.receipts.filter((receipt) => receipt.purseId === purseId && isAsked(receipt)).toReversed()
  const groups = index.periods.toReversed().map((one) => ({
    period: one,
    receipts: receipts.filter((receipt) => receipt.period === one.key),
  }))
  const maySeeOthers = viewer.dm || viewer.purseIds.includes(purseId)
  return {
    groups: groups.filter((group) => group.receipts.length > 0),
    others: maySeeOthers ? index.notCounted(purseId).filter(isAsked).toReversed() : null,
  }
}
