import { unfrozen } from '../../base/frozen.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { ActivityChange, ActivityEvent } from '../../records/journal/activity-event.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { isTakenBack } from '../../rules/characters/plan-xp-award.ts'
import { daysAsOne } from '../../rules/ledger/daily-summary.ts'
import { toldLine, toldSummary } from '../../rules/ledger/told-summary.ts'
import { type SplitGroup, splitGroups, type SplitViewer } from './split-groups.ts'
import { type TreasurePoolRow, treasurePoolRows } from './treasure-pool-rows.ts'

/** A ledger line, or an event that stands for itself. */
interface PlainRow {
  id: string
  at: number
  kind: 'transaction' | ActivityEvent['kind']
  summary: string
  /** Whose account it is about. */
  purseId?: string | undefined
  /** Which property, where it is about one. */
  propertyId?: string | undefined
  copper?: number
  trade?: LedgerLine['trade']
  change?: ActivityChange | undefined
  /** What the ledger has of it. */
  line?: LedgerLine
  /** It gave experience, and the DM can take that back. */
  isAward?: boolean
}

export type ActivityRow = PlainRow | SplitGroup | TreasurePoolRow

interface Activity {
  ledger: readonly LedgerLine[]
  events: readonly ActivityEvent[]
  purses: readonly Pick<Purse, 'id' | 'name'>[]
}

/**
 * All that happened as one list, the newest first. What belongs together, such as the lines of a split or of an award,
 * is one row; players read what concerns them or everybody.
 */
export function activityRows({ ledger, events, purses }: Activity, viewer: SplitViewer): ActivityRow[] {
  const isOpen = (purseId: string | undefined) =>
    viewer.dm || purseId === undefined || viewer.ownPurseIds.includes(purseId)
  const splits = splitGroups(ledger, events, purses, viewer)
  const folded = new Set(splits.flatMap(({ lines }) => lines.map(({ id }) => id)))
  const single = unfrozen(ledger).filter(
    ({ id, split, loot, purseId }) => !split && loot?.role !== 'award' && !folded.has(id) && isOpen(purseId),
  )
  const transactions = daysAsOne(single).map((line): PlainRow => {
    const { id, at, purseId, copper, trade } = line
    return { id, at, kind: 'transaction', summary: toldLine(line), purseId, copper, trade, line }
  })
  const told = events
    .filter(({ split, lootClaim, lootResolution }) => !split && !lootClaim && !lootResolution)
    .filter(({ lootPool, purseId }) => lootPool !== undefined || isOpen(purseId))
    .map(({ id, at, kind, summary, purseId, propertyId, change, award }): PlainRow => ({
      id,
      at,
      kind,
      summary: toldSummary(summary),
      purseId,
      propertyId,
      change: viewer.dm ? change : undefined,
      isAward: viewer.dm && award !== undefined && !isTakenBack({ award }),
    }))
  const pool = treasurePoolRows(events, purses, viewer.dm ? {} : { ownPurseIds: viewer.ownPurseIds })
  return [...transactions, ...told, ...splits, ...pool].toSorted((a, b) => b.at - a.at)
}

/** Whether a row only says where the money of the one above it went, or came from. */
export function isOtherSide(row: ActivityRow, above: ActivityRow | undefined): boolean {
  if (!('trade' in row && above && 'trade' in above && row.trade && above.trade)) return false
  const isSameTrade = row.trade.receiptId === above.trade.receiptId && row.at === above.at
  return isSameTrade && above.trade.leg === 'owner' && row.trade.leg === 'treasury'
}

/**
 * Ids of lines and events may be the same, and a split may have the id of either. Older campaigns have events that share
 * one: a list with two rows of one key shows the first again with each change. Of the tens of thousands of lines each is
 * looked up by its key whenever one is added: no text is put together for them.
 */
export function activityKey(row: ActivityRow): string {
  if (row.kind === 'transaction') return row.id
  return `${row.kind} ${row.id}${'title' in row ? '' : ` ${row.summary}`}`
}
