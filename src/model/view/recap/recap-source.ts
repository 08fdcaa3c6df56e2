/*
 * Narrows a campaign to what one reader may know of a session. The viewer decides which purses
 * count, lines and events are filtered by that and by the session's time, and for anyone but the
 * DM the records are redacted last. The same rules are handed on as functions, so that sections
 * can ask about purses and names. The set of used lines is shared and filled as sections run, so a
 * line told by one can be skipped by a later one.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { type Journal, readJournal } from '../../records/journal/journal.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { redactForTable } from '../../rules/items/redact-unidentified.ts'
import { isPartyNews } from '../../rules/journal/party-news.ts'
import { periodLedgerLines } from '../../rules/journal/period-totals.ts'
import { characterPlacement, isInParty, isNpcCharacter } from '../../rules/party/character-placement.ts'
import { isVoidLine, voidedLineId } from '../../rules/ledger/voided-line.ts'
import { partyFundIds } from '../../rules/party/party-funds.ts'
import { hiddenShopRedaction } from '../history/hidden-shops.ts'

/** Who reads a recap; `party` is the draft that the DM may share with everybody. */
export type RecapViewer = { kind: 'dm' } | { kind: 'player'; purseIds: readonly string[] } | { kind: 'party' }

/** What one reader may know of a session. */
export interface RecapSource {
  viewer: RecapViewer
  session: PlaySession
  table: CampaignTable
  journal: Journal
  /** What was booked and holds: neither corrections nor what they took back. */
  lines: LedgerLine[]
  events: ActivityEvent[]
  /** The lines that a section has told of already. */
  usedLines: Set<string>
  ownPurseIds: readonly string[]
  isFund: (purseId: string) => boolean
  counts: (purseId: string) => boolean
  nameOf: (purseId: string) => string
}

export function recapSource(
  stored: CampaignTable,
  session: PlaySession,
  viewer: RecapViewer,
  since: readonly LedgerLine[],
): RecapSource {
  const journal = journalOrNone(stored)
  // Everything below works on this copy, so an unreadable journal is dealt with once, before any
  // helper gets the table.
  const table = { ...stored, journal }
  const funds = partyFundIds(table)
  const isFund = (purseId: string) => funds.has(purseId)
  const purses = new Map(table.purses.map((purse) => [purse.id, purse]))
  const ownPurseIds = viewer.kind === 'player' ? viewer.purseIds : []
  // A player's recap counts own purses and the funds; the party draft counts the funds and the
  // characters who are with the party.
  const counts = (purseId: string) => {
    const purse = purses.get(purseId)
    if (viewer.kind === 'dm' || isFund(purseId) || ownPurseIds.includes(purseId)) return true
    return viewer.kind === 'party' && purse !== undefined && isWithParty(table, purse)
  }
  const shown = <T>(records: T[]) => (viewer.kind === 'dm' ? records : redactForTable(table, records))
  // A correction may have been booked after the given ledger was kept, so the later lines are
  // searched too. This set drops only what was taken back; the correction itself goes by
  // isVoidLine.
  const undone = new Set([...table.ledger, ...since].map(voidedLineId))
  const lines = periodLedgerLines(table.ledger, session)
    .filter((line) => counts(line.purseId) && !undone.has(line.id) && !isVoidLine(line))
    .toSorted((a, b) => a.at - b.at)
  const events = journal.events.filter((event) => isDuring(event, session) && tellsOf(event, viewer, isFund, counts))
  return {
    viewer,
    session,
    table,
    journal,
    lines: shown(viewer.kind === 'party' ? lines.map(withoutHiddenShop(table)) : lines),
    events: shown(events),
    usedLines: new Set(),
    ownPurseIds,
    isFund,
    counts,
    nameOf(purseId) {
      const mayKnow = viewer.kind !== 'player' || isFund(purseId) || ownPurseIds.includes(purseId)
      // An unknown purse or an empty name also ends as "a character".
      return (mayKnow && purses.get(purseId)?.name) || 'a character'
    },
  }
}

function journalOrNone({ journal }: CampaignTable): Journal {
  try {
    return readJournal(journal)
  } catch {
    // Without a readable journal the recap can still tell of the ledger.
    return readJournal(undefined)
  }
}

function isWithParty(table: CampaignTable, purse: Purse): boolean {
  if (purse.kind !== 'character' || purse.nonParty || isNpcCharacter(table, purse)) return false
  const { visible, downtime } = characterPlacement(table, purse)
  return visible && !downtime && isInParty(table, purse)
}

/**
 * Both ends are inclusive, so an event at the very moment one session ends and the next begins
 * belongs to both.
 */
const isDuring = ({ at }: ActivityEvent, { startedAt, endedAt }: PlaySession) =>
  at >= startedAt && (endedAt === undefined || at <= endedAt)

function tellsOf(
  event: ActivityEvent,
  viewer: RecapViewer,
  isFund: (purseId: string) => boolean,
  counts: (purseId: string) => boolean,
): boolean {
  if (viewer.kind === 'dm') return true
  const { dmOnly, purseId, lootResolution } = event
  if (dmOnly) return false
  if (purseId === undefined) return isPartyNews(event)
  // In the party draft, a character's event is told only if it resolves loot, and recapClaimLines
  // then picks the awards by purse.
  return viewer.kind === 'party' ? isFund(purseId) || lootResolution !== undefined : counts(purseId)
}

/** The DM's draft for everybody is made from the whole campaign: a shop that one character found stays unnamed. */
function withoutHiddenShop(table: CampaignTable): (line: LedgerLine) => LedgerLine {
  const redact = hiddenShopRedaction(table, new Set())
  return (line) => (line.hiddenShop ? { ...redact(line), shopId: null } : line)
}
