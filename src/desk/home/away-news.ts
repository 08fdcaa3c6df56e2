import { isRecord } from '#model/base/is-record.ts'
import { ownField } from '#model/base/own-field.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readLootClaims } from '#model/records/treasure/loot-claims.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { keepValue, parseValue, readValue } from '#platform/device-values.ts'

type Statuses = Readonly<Record<string, string>>

/** How things stood when the player last looked at Home. */
export interface AwayMark {
  /** The latest change of a quest that they saw. One that was made by then may have reached their device only later. */
  at: number
  /** The characters it speaks of: one that the player takes over later brings no old news. */
  mine: readonly string[]
  /** Of payments, loans and journeys, by id. */
  requests: Statuses
  journeys: Statuses
}

interface AwayItem {
  id: string
  text: string
  href: string
}

const phrases: Partial<Record<string, (thing: string) => string>> = {
  approved: (thing) => `The DM approved your ${thing}`,
  planned: (thing) => `The DM approved your ${thing}`,
  active: (thing) => `The DM approved your ${thing}`,
  denied: (thing) => `The DM declined your ${thing}`,
  cancelled: (thing) => `Your ${thing} was cancelled`,
}

function decisionText(thing: string, status: string): string {
  return phrases[status]?.(thing) ?? `Your ${thing} was updated`
}

/** All that the characters asked money for: payments, then loans. */
const requestsOf = ({ journal, loans }: CampaignTable, mine: readonly string[]) =>
  [...journal.requests, ...loans].filter(({ purseId }) => mine.includes(purseId))

const journeysOf = ({ journal }: CampaignTable, mine: readonly string[]) =>
  (journal.world?.journeys ?? []).filter(({ requestedBy }) => mine.includes(requestedBy))

/** What waits for a player, and what was decided since they last looked at Home. */
export function sinceAwayItems(
  table: CampaignTable,
  mine: readonly string[],
  mark: AwayMark | undefined,
  unread: number,
): AwayItem[] {
  const items: AwayItem[] = []
  if (unread > 0) items.push({ id: 'chat', text: countOf(unread, 'unread message'), href: '/share?chat=1' })
  const claimed = new Set(
    readLootClaims(table.journal.lootClaims)
      .claims.filter(({ purseId }) => mine.includes(purseId))
      .map(({ holdingId }) => holdingId),
  )
  const unclaimed = poolLots(table).filter(({ id }) => !claimed.has(id)).length
  if (unclaimed > 0)
    items.push({
      id: 'pool',
      text: `${countOf(unclaimed, 'item')} waiting for your claim`,
      href: '/party?section=pool',
    })
  if (!mark) return items

  /** What the mark doesn't know was asked for after it. */
  const wasWaiting = (known: Statuses, id: string, owner: string, waiting: string) =>
    (ownField(known, id) ?? (mark.mine.includes(owner) ? waiting : undefined)) === waiting
  for (const { id, purseId, status, note } of requestsOf(table, mine))
    if (status !== 'pending' && wasWaiting(mark.requests, id, purseId, 'pending'))
      items.push({ id: `request-${id}`, text: `${decisionText('request', status)}: ${note}`, href: '/features/bank' })
  for (const { id, requestedBy, status } of journeysOf(table, mine))
    if (status !== 'proposed' && wasWaiting(mark.journeys, id, requestedBy, 'proposed'))
      items.push({ id: `journey-${id}`, text: decisionText('journey', status), href: '/maps' })
  const quests = campaignQuests(table).filter(({ archived, updatedAt }) => !archived && updatedAt > mark.at).length
  if (quests > 0) items.push({ id: 'quests', text: `${countOf(quests, 'quest')} updated`, href: '/features/quests' })
  return items
}

export function buildAwayMark(table: CampaignTable, mine: readonly string[]): AwayMark {
  const statusesOf = (entries: readonly { id: string; status: string }[]) =>
    Object.fromEntries(entries.map(({ id, status }) => [id, status]))
  return {
    at: campaignQuests(table).reduce((latest, { updatedAt }) => Math.max(latest, updatedAt), 0),
    mine,
    requests: statusesOf(requestsOf(table, mine)),
    journeys: statusesOf(journeysOf(table, mine)),
  }
}

/** Whose mark it is: a campaign of this device, or a seat in a room. */
export interface AwayScope {
  /** A campaign's id, or a room's code. */
  campaign: string
  seatId: string
}

const keyOf = ({ campaign, seatId }: AwayScope) => `coinreckon.away.v1.${campaign}.${seatId || 'device'}`

export function readAwayMark(scope: AwayScope): AwayMark | undefined {
  const stored = parseValue(readValue(keyOf(scope)))
  if (!isRecord(stored)) return undefined
  const { at, mine, requests, journeys } = stored
  if (typeof at !== 'number' || !isRecord(requests) || !isRecord(journeys)) return undefined
  return { at, mine: Array.isArray(mine) ? mine : [], requests: requests as Statuses, journeys: journeys as Statuses }
}

/** It stays when a player's window closes with the campaign in it: who comes back wants to know what was decided. */
export function writeAwayMark(scope: AwayScope, mark: AwayMark): void {
  keepValue(keyOf(scope), JSON.stringify(mark))
}
