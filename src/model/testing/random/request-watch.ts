import { expect } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isToldAfter } from '../../rules/answers/answer.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { actsInBarter } from '../../rules/npcs/barter/barter-table.ts'
import { isInParty } from '../../rules/party/character-placement.ts'
import { isUnasked } from '../../rules/review/held-up.ts'
import { decidedOutcome, waitingReviews } from '../../rules/review/review-queue.ts'
import type { AskedKind, ReviewKind, UnaskedKind } from '../../rules/review/review-request.ts'
import { playerView } from '../../view/player-view.ts'

/** With what players ask the DM for something, by the kind of request that then waits in the Review Inbox. */
const asking: Record<AskedKind, string> = {
  payment: 'payment-request',
  loan: 'loan',
  service: 'service-order',
  journey: 'party-journey service-order',
  group: 'party-group-request',
  move: 'map-move-request',
  zone: 'zone-request',
  training: 'downtime-training',
  pool: 'loot-claim',
  hire: 'estate-staff',
  job: 'estate-job ship-work',
  withdrawal: 'estate-storage',
  boarding: 'ship-board',
  voyage: 'ship-voyage',
  barter: 'npc-barter-offer',
  trade: 'trade-offer',
  message: 'npc-message',
  favor: 'favor-request',
}

/** Days and hours tell of coins in a list of their own. */
const toldElsewhere: ReadonlySet<string> = new Set(['downtime-apply', 'session', 'session-time'])

/** What a character has, carried and stored, and whether it is with the party. */
function standing(table: CampaignTable, purseId: string): string {
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return ''
  const pieces = (isStored: boolean) =>
    table.holdings.reduce(
      (sum, lot) => sum + (lot.purseId === purseId && Boolean(lot.custody) === isStored ? lot.quantity : 0),
      0,
    )
  return canonicalJson([coinsToCopper(purse.coins), pieces(false), pieces(true), isInParty(table, purse)])
}

/** With what players stop something, though they ask for nothing. */
const holdingUp: Partial<Record<UnaskedKind, string>> = { 'held-work': 'ship-berth', setup: 'listing' }

const undecided = ['pending', 'requested', 'proposed', 'planned', 'open', 'queued', 'confirm', 'draft']

/** What a command changed and left without a decision, or in one of these other states. */
function leftUndecided(after: unknown, before?: unknown, states: readonly string[] = undecided): { id: string }[] {
  if (typeof after !== 'object' || after === null || after === before) return []
  const known = new Set(Object.values(before ?? {}))
  const inside = Object.entries(after).flatMap(([name, value]) =>
    known.has(value) ? [] : leftUndecided(value, (before as Record<string, unknown> | undefined)?.[name], states),
  )
  const { id, status } = after as { id?: string; status?: string }
  return id !== undefined && states.includes(status ?? '') ? [{ ...after, id }, ...inside] : inside
}

/** Whoever an offer waits for hears of it, unless it is their own. */
function expectAsked(table: CampaignTable, asked: Actor, { id }: { id: string }): void {
  const trade = findById(readWorld(table.journal.world).trades, id)
  if (!trade || [trade.left, trade.right].every(({ purseId }) => actsInBarter(table, asked, purseId))) return
  expect(
    toldAnswers(playerView(table, asked), asked.purseIds).map((answer) => answer.id),
    `${asked.id} doesn’t hear of this: ${JSON.stringify(trade)}`,
  ).toContain(`${id}:${trade.revision}`)
}

/** Sees in random runs that whatever players ask for reaches the DM, and the DM's answer the players. */
export class RequestWatch {
  readonly #players: readonly Actor[]
  readonly #asked = new Set<string>()
  /** What waits in this campaign because a player asked. */
  readonly #waiting = new Set<string>()

  constructor(players: readonly Actor[]) {
    this.#players = players
  }

  beginCampaign(): void {
    this.#waiting.clear()
  }

  /** The kinds of requests that no player made yet. */
  unasked(): string[] {
    return Object.keys(asking).filter((kind) => !this.#asked.has(kind))
  }

  /** After a player's command. */
  expectHeard(before: CampaignTable, after: CampaignTable, kind: string): void {
    const known = new Set(waitingReviews(before).map(({ key }) => key))
    const queue = waitingReviews(after)
    for (const request of queue) {
      if (known.has(request.key) || request.kind === 'imports') continue
      // Whoever parts with something needn't know that an income lived on it.
      if (request.kind === 'schedule') continue
      // Whoever goes elsewhere leaves to the DM what was said before to the people whom they speak for.
      if (before.journal.world?.conversations?.some(({ messages }) => findById(messages, request.id))) continue
      if (isUnasked(request.kind)) {
        expect(holdingUp[request.kind] ?? '', `${kind} held something up: ${request.what}`).toContain(kind)
        continue
      }
      if (request.kind === 'days') {
        // Whoever takes a journey back leaves the days behind that the DM prepared for it.
        expect(['party-journey', 'service-cancel'], request.what).toContain(kind)
        continue
      }
      if (request.kind === 'held-letter' || request.kind === 'arrival' || request.kind === 'season')
        expect.fail(`${kind} did this: ${request.what}`)
      expect(asking[request.kind].split(' '), request.kind).toContain(kind)
      this.#asked.add(request.kind)
      this.#waiting.add(request.key)
    }
    const ids = queue.map(({ id }) => id)
    for (const record of leftUndecided([after.journal, after.loans], [before.journal, before.loans])) {
      // Where the DM isn't asked, somebody else at the table is.
      const askedId = 'awaitingId' in record ? String(record.awaitingId) : ''
      const asked = !ids.includes(record.id) && this.#players.find((actor) => actsInBarter(after, actor, askedId))
      if (asked) {
        expectAsked(after, asked, record)
        continue
      }
      expect(ids, `${kind} leaves this waiting, but not in the Review Inbox: ${JSON.stringify(record)}`).toContain(
        record.id,
      )
    }
  }

  /** After the DM's: whatever stands still by now is told to the DM, and to whoever owns it. */
  expectHeldUpTold(before: CampaignTable, after: CampaignTable, kind: string): void {
    const known = new Set(waitingReviews(before).map(({ key }) => key))
    const queue = waitingReviews(after)
    const ids = queue.map(({ id }) => id)
    // What days were planned to bring hasn't come yet.
    const [{ finance: _, ...now }, { finance: _before, ...then }] = [after.journal, before.journal]
    for (const record of leftUndecided(now, then, ['blocked']))
      expect(ids, `${kind} holds this up, and the Review Inbox has it not: ${JSON.stringify(record)}`).toContain(
        record.id,
      )
    for (const row of queue.filter(({ key }) => !known.has(key))) {
      if (!isUnasked(row.kind) || row.kind === 'setup') continue
      const ownerId = findById(after.holdings, row.propertyId ?? '')?.purseId ?? ''
      // Whoever got the property since hears nothing of what its former owner wrote.
      const letter = findById(after.journal.propertyOperations?.letters ?? [], row.id)
      if (letter && letter.ownerId !== ownerId) continue
      for (const actor of this.#players.filter(({ purseIds }) => purseIds.includes(ownerId)))
        expect(
          toldAnswers(playerView(after, actor), actor.purseIds).map((answer) => answer.kind),
          `${kind}: ${row.who}: ${row.what}, and its owner doesn’t hear of it`,
        ).toContain(row.kind)
    }
  }

  /** After the DM's: whoever paid for work hears that it stops, unless days tell it. */
  expectWorkTold(before: CampaignTable, after: CampaignTable, kind: string): void {
    if (after.journal.finance?.day !== before.journal.finance?.day) return
    const ordersOf = ({ holdings, journal: { services, blacksmith, propertyOperations } }: CampaignTable) => [
      ...(services?.orders ?? []),
      ...(blacksmith?.orders ?? []),
      // What paused itself is told as held up.
      ...(propertyOperations?.jobs.filter(({ held }) => !held) ?? []),
      ...(propertyOperations?.standingOrders.filter(({ held }) => !held) ?? []).map(({ id, propertyId, active }) => {
        return { id, purseId: findById(holdings, propertyId)?.purseId, status: active ? 'active' : 'paused' }
      }),
      ...(propertyOperations?.letters ?? []).map(({ id, senderId, status }) => ({ id, purseId: senderId, status })),
    ]
    for (const { id, purseId, status } of ordersOf(after)) {
      const known = findById(ordersOf(before), id)?.status
      // A coach that is only asked for is told of with its journey.
      const isStopped = ['paused', 'cancelled'].includes(status) && ![status, 'requested'].includes(known ?? status)
      if (isStopped && this.#players.some(({ purseIds }) => purseIds.includes(purseId ?? '')))
        expect(
          this.#answers(after, 'service'),
          `${kind} left ${id} ${status}, and its customer doesn’t hear of it`,
        ).not.toBe(this.#answers(before, 'service'))
    }
  }

  /** After the DM's. */
  expectAnswered(before: CampaignTable, after: CampaignTable, kind: string): void {
    const still = new Set(waitingReviews(after).map(({ key }) => key))
    for (const request of waitingReviews(before)) {
      if (still.has(request.key) || !this.#waiting.delete(request.key)) continue
      const outcome = decidedOutcome(after, request)
      // Whoever is hired and paused at once doesn't begin yet.
      const isPaused = findById(after.journal.propertyOperations?.staff ?? [], request.id)?.status === 'paused'
      // What a faction does that players don't know of, they learn once they know it.
      const isHidden = after.journal.factions?.some(
        ({ hidden, favorRequests = [] }) => hidden && findById(favorRequests, request.id),
      )
      if (isPaused || isHidden || (outcome !== 'approved' && outcome !== 'denied')) continue
      expect(
        this.#answers(after, request.kind),
        `${kind}: ${request.what} was ${outcome}, and no player hears of it`,
      ).not.toBe(this.#answers(before, request.kind))
    }
  }

  /** After the DM's: whoever has something else by it, or is elsewhere, hears of that, and of nothing again. */
  expectNews(before: CampaignTable, after: CampaignTable, { id, kind }: { id: string; kind: string }): void {
    for (const actor of this.#players) {
      const isConcerned = actor.purseIds.some((purseId) => standing(before, purseId) !== standing(after, purseId))
      if (!isConcerned && after.journal.news === before.journal.news) continue
      const [was = [], now = []] = [before, after].map((table) => toldAnswers(playerView(table, actor), actor.purseIds))
      const known = new Map(was.map((answer) => [answer.id, answer.status]))
      const fresh = now.filter((answer) => {
        const last = known.get(answer.id)
        return !answer.toldByOther && (last === undefined || isToldAfter(last, answer.status))
      })
      const old = fresh.filter((answer) => answer.kind === 'news' && !known.has(answer.id) && !answer.id.startsWith(id))
      expect(old, `${kind} tells this again`).toEqual([])
      if (isConcerned && !toldElsewhere.has(kind) && after.notes === before.notes)
        expect(fresh.length, `${kind} concerns ${actor.id}, who doesn’t hear of it`).toBeGreaterThan(0)
    }
  }

  #answers(table: CampaignTable, kind: ReviewKind): string {
    const told = this.#players.flatMap((actor) => toldAnswers(playerView(table, actor), actor.purseIds))
    return canonicalJson(told.filter((answer) => answer.kind === kind || answer.kind === 'news'))
  }
}
