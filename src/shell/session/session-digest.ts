import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { isSinceSession, isSpendingLine } from '#model/rules/journal/period-totals.ts'
import { characterPlacement, isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { activeGroupId } from '#model/rules/party/party-groups.ts'

type EndedSession = PlaySession & { endedAt: number }

/** What happened since the last play session ended. */
export interface SessionDigest {
  last: EndedSession
  lootAwards: number
  lootCopper: number
  moneyIn: number
  moneyOut: number
  /** The characters who aren't with the party, by name. */
  away: string[]
}

/** Worked out once for each state of the campaign; nothing before the first session has ended. */
export const sessionDigest = remembered((table: CampaignTable): SessionDigest | undefined => {
  const last = lastEndedSession(table.journal.sessions)
  if (!last) return undefined
  const lines = table.ledger.filter((line) => isSinceSession(last, line))
  const awards = new Set<string>()
  const digest = { lootCopper: 0, moneyIn: 0, moneyOut: 0 }
  for (const line of lines) {
    if (line.award) awards.add(line.award.receiptId)
    digest.lootCopper += awardedCopper(line)
    if (!isSpendingLine(line)) continue
    if (line.copper > 0) digest.moneyIn += line.copper
    else digest.moneyOut -= line.copper
  }
  const away = table.purses.filter((purse) => isAway(table, purse)).map(({ name }) => name)
  return {
    ...digest,
    last,
    lootAwards: awards.size,
    away: away.toSorted((a, b) => a.localeCompare(b)),
  }
})

function lastEndedSession(sessions: readonly PlaySession[]): EndedSession | undefined {
  const ended = sessions.filter((session): session is EndedSession => session.endedAt !== undefined)
  return ended.toSorted((a, b) => b.endedAt - a.endedAt)[0]
}

function awardedCopper({ award, copper }: LedgerLine): number {
  if (!award) return 0
  return award.role === 'coins' ? Math.max(0, copper) : (award.quantity ?? 0) * (award.unitCopper ?? 0)
}

/** A character that somebody plays and that belongs to the party, yet travels apart from it. */
function isAway(table: CampaignTable, purse: Purse): boolean {
  if (!isPlayerCharacter(table, purse) || purse.nonParty) return false
  const { inParty, groupId } = characterPlacement(table, purse)
  return !inParty || activeGroupId(table, groupId) !== mainGroupId
}
