import { findById } from '#model/base/index-of-id.ts'
import { isRecord } from '#model/base/is-record.ts'
import { ownField } from '#model/base/own-field.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { journalSessionHref } from '#shell/links/journal-anchors.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readLootClaims } from '#model/records/treasure/loot-claims.ts'
import { isToldAfter } from '#model/rules/answers/answer.ts'
import { answerKinds } from '#model/rules/answers/told-answers.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { callNews, passedDays, type PlayerNews, playerNews } from './player-news.ts'

type Statuses = Readonly<Record<string, string>>

/** How things stood when the player last looked at Home. */
export interface AwayMark {
  /** The latest change of a quest that they saw. One that was made by then may have reached their device only later. */
  at: number
  /** The characters it speaks of: one that the player takes over later brings no old news. */
  mine: readonly string[]
  /** The kinds of news it speaks of: what only a later version tells is no news from before it either. */
  kinds: readonly string[]
  /** What was told by then, by id. Older marks also say what still waited. */
  requests: Statuses
  journeys: Statuses
}

interface AwayItem {
  id: string
  text: string
  href: string
  /** What else there is to it. */
  lines?: readonly string[]
  /** The mark of whoever follows only this one, and comes back for the others. What waits goes by itself. */
  followed?: () => AwayMark
}

const firstKinds = ['payment', 'loan', 'journey']
const otherKinds = ['days', 'scene', 'map', 'session', 'rest', 'handout', 'page', 'faction', 'property', 'fund']
const newsKinds = [...answerKinds, ...otherKinds]

/** Of those who spend a fund, one bought its house: the others read of it at Home. */
function homeNews(table: CampaignTable, mine: readonly string[]): PlayerNews[] {
  const characters = mine.filter((id) => findById(table.purses, id)?.kind !== 'party')
  return playerNews(table, mine, characters)
}

function isTold(mark: AwayMark, { kind, id, status, purseId, toldByOther }: PlayerNews): boolean {
  if (toldByOther) return true
  const known = ownField(kind === 'journey' ? mark.journeys : mark.requests, id)
  if (known !== undefined) return !isToldAfter(known, status)
  // What the mark doesn't know was asked for after it.
  return !mark.kinds.includes(kind) || (purseId !== undefined && !mark.mine.includes(purseId))
}

const statusesOf = (news: readonly PlayerNews[], isJourney: boolean): Statuses =>
  Object.fromEntries(
    news.filter(({ kind }) => (kind === 'journey') === isJourney).map(({ id, status }) => [id, status] as const),
  )

const withTold = (mark: AwayMark, news: readonly PlayerNews[]): AwayMark => ({
  ...mark,
  requests: { ...mark.requests, ...statusesOf(news, false) },
  journeys: { ...mark.journeys, ...statusesOf(news, true) },
})

const latestQuest = (table: CampaignTable) =>
  campaignQuests(table).reduce((latest, { updatedAt }) => Math.max(latest, updatedAt), 0)

/** What waits for a player, and what was decided since they last looked at Home. */
export function sinceAwayItems(
  table: CampaignTable,
  mine: readonly string[],
  mark: AwayMark | undefined,
  unread: { count: number; report?: Pick<CampaignReport, 'id' | 'name'> | undefined },
): AwayItem[] {
  const items: AwayItem[] = []
  const { count, report } = unread
  if (count > 0) items.push({ id: 'chat', text: countOf(count, 'unread message'), href: '/share?chat=1' })
  if (report)
    items.push({
      id: 'report',
      text: `Unread messages in the report of “${report.name}”`,
      href: journalSessionHref(report.id),
    })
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

  const news = homeNews(table, mine).filter((each) => each.stays || !isTold(mark, each))
  const isOfDays = ({ kind }: PlayerNews) => kind === 'days'
  const days = news.filter(isOfDays)
  for (const each of [
    ...news.filter((other) => !isOfDays(other)),
    ...passedDays(table, new Set(days.map(({ id }) => id))),
  ]) {
    const { kind, id, text, href } = each
    // The pack that the DM goes on filling isn't told from its first rope on again.
    const lines = kind === 'news' ? each.lines?.slice(Number(ownField(mark.requests, id)) || 0) : each.lines
    const prefix = kind === 'journey' || kind === 'days' ? kind : 'request'
    const followed = () => withTold(mark, isOfDays(each) ? days : [each])
    items.push({ id: ownersKey`${prefix}-${id}`, text, href, followed, ...(lines && { lines }) })
  }
  const quests = campaignQuests(table).filter(({ archived, updatedAt }) => !archived && updatedAt > mark.at).length
  if (quests > 0) {
    const followed = () => ({ ...mark, at: latestQuest(table) })
    items.push({ id: 'quests', text: `${countOf(quests, 'quest')} updated`, href: '/features/quests', followed })
  }
  return items
}

/** How many that are out of sight an older mark hands on. */
const mostHidden = 500

/** Away from the party, a character doesn't see what belongs to it: from the `last` mark, that is known on the way back. */
export function buildAwayMark(table: CampaignTable, mine: readonly string[], last?: AwayMark): AwayMark {
  const news = homeNews(table, mine)
  const shown = new Set(news.map(({ id }) => id))
  const hidden = (statuses: Statuses = {}) => Object.entries(statuses).filter(([id]) => !shown.has(id))
  const known = (statuses?: Statuses) => Object.fromEntries(hidden(statuses).slice(-mostHidden))
  const earlier = { requests: known(last?.requests), journeys: known(last?.journeys) }
  return withTold({ at: latestQuest(table), mine, kinds: newsKinds, ...earlier }, news)
}

/** Who comes to a long campaign is told the latest of what there is to read, and finds the rest in the library. */
const mostToRead = 3

/**
 * Whoever is here for the first time hears of what happens from now on, and where the fight is that goes on already; and of
 * what the players got to read since their last evening, such as the letter with which the first one begins. To somebody who
 * was only away, and is back with a new phone, that evening's own record tells what happened.
 */
export function firstAwayMark(table: CampaignTable, mine: readonly string[]): AwayMark {
  const mark = buildAwayMark(table, mine)
  const { presentation, activeMapId, activationId } = tabletopSessionOf(table.journal.world ?? {})
  const call = presentation?.mapId === activeMapId ? activationId : undefined
  const lastEvening = table.journal.reports?.at(-1)?.at ?? 0
  const toRead = homeNews(table, mine)
    .flatMap(({ kind, id, at = 0 }) => (at > (kind === 'session' ? 0 : lastEvening) ? { id, at } : []))
    .toSorted((one, other) => one.at - other.at)
    .slice(-mostToRead)
  const requests = Object.entries(mark.requests).filter(([id]) => id !== call && !findById(toRead, id))
  return { ...mark, requests: Object.fromEntries(requests) }
}

/** Whose mark it is: a campaign of this device, or a seat in a room. */
export interface AwayScope {
  /** A campaign's id, or a room's code. */
  campaign: string
  /** Outside of rooms, the characters of whoever has the device. */
  seatId: string
}

export function awayScope({ seatId, code }: Pick<RoomState, 'seatId' | 'code'>, mine: readonly string[]): AwayScope {
  // Players who have a lent device by turns are told of their own.
  return { campaign: code || getActiveCampaignId(), seatId: seatId || mine.join('+') }
}

const marksOf = (campaign: string) => ownersKey`coinreckon.away.v1.${campaign}.`
const keyOf = ({ campaign, seatId }: AwayScope) => ownersKey`coinreckon.away.v1.${campaign}.${seatId || 'device'}`

function parseMark(key: KeptKey): AwayMark | undefined {
  const stored = parseValue(readValue(key))
  if (!isRecord(stored)) return undefined
  const { at, mine, kinds, requests, journeys } = stored
  if (typeof at !== 'number' || !isRecord(requests) || !isRecord(journeys)) return undefined
  return {
    at,
    mine: Array.isArray(mine) ? mine : [],
    kinds: Array.isArray(kinds) ? kinds : firstKinds,
    requests: requests as Statuses,
    journeys: journeys as Statuses,
  }
}

/** Marks of earlier seats: whoever comes back to a character of theirs has another one. */
const earlierKeys = (scope: AwayScope, mine: readonly string[]) =>
  valueKeys(marksOf(scope.campaign)).filter((key) => {
    const known = key === keyOf(scope) ? [] : (parseMark(key)?.mine ?? [])
    return mine.length > 0 && mine.every((id) => known.includes(id))
  })

export function readAwayMark(scope: AwayScope, mine: readonly string[]): AwayMark | undefined {
  const [earlier] = earlierKeys(scope, mine)
  return parseMark(keyOf(scope)) ?? (earlier && parseMark(earlier))
}

/** It stays when a player's window closes with the campaign in it: who comes back wants to know what was decided. */
export function writeAwayMark(scope: AwayScope, mark: AwayMark): void {
  const isOwn = (id: string) => mark.mine.includes(id)
  // One that speaks of others as well is still theirs.
  for (const key of earlierKeys(scope, mark.mine)) if (parseMark(key)?.mine.every(isOwn)) keepValue(key, null)
  keepValue(keyOf(scope), JSON.stringify(mark))
}

/** Whoever is called to a map and sees it knows it, also once the next is called. */
export function noteCall(table: CampaignTable, mine: readonly string[], scope: AwayScope): void {
  const mark = readAwayMark(scope, mine)
  const news = callNews(table)
  if (mark && news.some(({ id }) => ownField(mark.requests, id) === undefined))
    writeAwayMark(scope, withTold(mark, news))
}
