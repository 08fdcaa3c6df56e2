import { compareNames } from '#model/base/compare-names.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { isSinceSession, ledgerTotals } from '#model/rules/journal/period-totals.ts'
import { withoutTakenBack } from '#model/rules/ledger/voided-line.ts'
import { isInParty, isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { standpointOf } from '#model/rules/party/party-groups.ts'
import { awardReceiptId } from '#model/rules/quests/quest-receipt.ts'

type EndedSession = PlaySession & { endedAt: number }

/** What happened since the last play session ended. */
export interface SessionDigest {
  last: EndedSession
  /** From when on the ledger tells: a room that stops playing archives also what was played without a session. */
  since: number
  lootAwards: number
  lootCopper: number
  moneyIn: number
  moneyOut: number
  /** The characters who aren't with the party, by name. */
  away: string[]
  /** How many pages the players wrote for everybody. */
  pages: number
}

/** Worked out once for each state of the campaign; nothing before the first session has ended. */
export const sessionDigest = remembered((table: CampaignTable): SessionDigest | undefined => {
  const last = lastEndedSession(table.journal.sessions)
  if (!last) return undefined
  const lines = withoutTakenBack(table.ledger.filter((line) => isSinceSession(last, line)))
  const awards = new Set<string>()
  let lootCopper = 0
  for (const line of lines) {
    const award = awardIn(line)
    if (award) awards.add(award.receiptId)
    lootCopper += award?.copper ?? 0
  }
  const { received: moneyIn, spent: moneyOut } = ledgerTotals(lines)
  const since = Math.max(last.endedAt, ...(table.journal.reports ?? []).map(({ at }) => at))
  const pages = (table.journal.entries ?? []).filter(
    ({ at, purseId, visibility }) => at >= since && purseId !== '' && visibility === 'party',
  )
  return {
    last,
    since,
    lootAwards: awards.size,
    lootCopper,
    moneyIn,
    moneyOut,
    away: awayFromParty(table).toSorted(compareNames),
    pages: pages.length,
  }
})

function lastEndedSession(sessions: readonly PlaySession[]): EndedSession | undefined {
  const ended = sessions.filter((session): session is EndedSession => session.endedAt !== undefined)
  return ended.toSorted((a, b) => b.endedAt - a.endedAt)[0]
}

/** What a fight left, whether somebody got it, the party split it or it went to the treasure pool. */
function awardIn(line: LedgerLine) {
  const { award, loot, copper, transactionType } = line
  const receiptId = awardReceiptId(line) ?? (transactionType === 'adjustment' ? loot?.id : undefined)
  const { quantity = 0, unitCopper = 0 } = award ?? loot ?? {}
  return receiptId === undefined ? undefined : { receiptId, copper: Math.max(0, copper) + quantity * unitCopper }
}

/** The characters that somebody plays who belong to the party, yet aren't where it is: in its main group, or all at sea. */
function awayFromParty(table: CampaignTable): string[] {
  const played = table.purses.filter((purse) => isPlayerCharacter(table, purse) && !purse.nonParty)
  const places = new Set(played.flatMap((purse) => (isInParty(table, purse) ? standpointOf(table, purse.id) : [])))
  const home = places.has(mainGroupId) ? mainGroupId : [...places][0]
  return played.filter(({ id }) => standpointOf(table, id) !== home).map(({ name }) => name)
}
