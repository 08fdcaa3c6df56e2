/*
 * Runs the market on which characters spend Favor with a faction. The DM edits the list; a
 * player's request is stored as pending and ends as withdrawn, declined or approved, while a
 * purchase that the DM records enters as approved at once. The commands open the faction through
 * openFaction, check against stored and write to faction. Favor is checked when somebody asks but
 * taken in spendFavor, on approval or with a recorded purchase. Requests and purchases share one
 * ledger, so its size limit covers both.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type Faction, factionId, factionSchema } from '../../records/factions/faction.ts'
import {
  favor as favorAmount,
  type FavorMarketEntry,
  favorMarketEntrySchema,
  type FavorRequest,
  mostFavorEntries,
  mostFavorRequests,
} from '../../records/factions/favor-market.ts'
import { id } from '../../records/fields.ts'
import { factionStanding } from '../../rules/factions/party-standing.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { latestOf, type Terms } from '../terms.ts'
import {
  decidedOn,
  factionOf,
  playerCharacter,
  type SeenFaction,
  setStanding,
  tellOfFaction,
  withEdited,
} from './draft-faction.ts'

const playerLinkRefusal = "Favor requests go to the DM's device or a shared room. Ask the DM to record it."
const notOnOffer = "This favor isn't on offer any more. Refresh; nothing was spent."
/**
 * Counted for one character with one faction, and pending requests alone count. The refusal spells
 * the number out, so the two change together.
 */
const mostWaiting = 10

const text = z.string().trim().max(500).optional()

/** What a faction's people can do for somebody, and what it costs. */
export const favorEntry = defineCommand({
  kind: 'favor-entry',
  onlyDm: 'Only the DM can change the favor market.',
  playerLinkRefusal,
  schema: z.strictObject({
    factionId,
    revision: z.int().min(0),
    seenRecord: factionSchema.optional(),
    entryId: id,
    /** Null takes it off the list. */
    entry: favorMarketEntrySchema.nullable(),
  }),
  describe: ({ entry, factionId: key }) =>
    `${entry ? `Save favor market entry: ${entry.name}` : 'Remove favor market entry'} · faction ${key}`,
  ...decidedOn(({ favorMarket = [] }, { entryId, entry }: SeenFaction & { entryId: string; entry: object | null }) => {
    // A save rests just on whether the entry exists, because its fields are merged one by one. A
    // removal rests on the whole entry, so an edit made meanwhile matters to it. If the sender saw
    // no boat and the table now has one, the answers for a save are false and true.
    const known = findById(favorMarket, entryId)
    return entry ? known !== undefined : known
  }),
  run(context, { factionId: key, entryId, entry, seenRecord }) {
    const { faction, stored } = openFaction(context, key)
    const entries = stored.favorMarket ?? []
    const known = findById(entries, entryId)
    if (!entry && !known) return nothingChanged
    must(!entry || entry.id === entryId, 'Each entry keeps its own ID.')
    // A known entry passes even when the list holds 50, because editing it adds nothing.
    must(known ?? entries.length < mostFavorEntries, "A faction's favor market holds at most 50 entries.")
    const seen = findById(seenRecord?.favorMarket ?? [], entryId)
    const next = entry && withEdited(seen, withoutBlanks(entry), known)
    // An edited entry keeps its place; for a removal next is null and the entry falls out. A new
    // one matches nothing here and goes to the end.
    const kept = entries.flatMap((other) => (other.id === entryId ? (next ?? []) : other))
    faction.favorMarket = next && !known ? [...kept, next] : kept
    if (faction.favorMarket.length === 0) delete faction.favorMarket
    // Whoever asked for it before may still buy it.
    if (!next && known?.secret)
      for (const request of faction.favorRequests ?? [])
        if (request.entryId === entryId && request.status === 'pending') request.secret = known.secret
    faction.revision += 1
    const summary = next
      ? `${known ? 'edited' : 'added'} ${next.name} (${next.cost} Favor) at ${stored.name}`
      : `removed ${known?.name} from ${stored.name}`
    return context.writeEvent({ dmOnly: true, summary: `Favor market: ${summary}` })
  },
})

/**
 * The cost is the price the sender saw and serves priceTerms. What is stored and charged comes
 * from the entry itself.
 */
const wish = { factionId, entryId: id, characterId: id, cost: favorAmount }

/** A player asks for something on the list; nothing is spent before the DM agrees. */
export const favorRequest = defineCommand({
  kind: 'favor-request',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({ ...wish, note: text }),
  describe: ({ cost, factionId: key }) => `Ask for a favor (${cost} Favor) · faction ${key}`,
  terms: priceTerms,
  run(context, { id: requestId, note, ...asked }) {
    const { faction, stored } = openFaction(context, asked.factionId)
    const { entry, purse } = offered(context, stored, asked)
    const requests = stored.favorRequests ?? []
    const same = findById(requests, requestId)
    // Sending the same request again changes nothing. The same ID with another character or entry
    // is a different wish and is refused below.
    if (same?.characterId === purse.id && same.entryId === entry.id) return nothingChanged
    must(!same, 'This request could not be sent. Refresh and try again; nothing was spent.')
    const waiting = requests.filter(({ characterId, status }) => characterId === purse.id && status === 'pending')
    must(waiting.length < mostWaiting, `${purse.name} already has 10 requests waiting with ${stored.name}.`)
    // Checks the balance without reserving it: with 2 Favor, two requests for 2 can wait side by
    // side, and approving the second one then fails.
    assertFavor(stored, purse, entry.cost)
    const request = { ...requestFor(entry, purse, requestId, context.now), status: 'pending' } as const
    addRequest(faction, { ...request, ...(note && { note }) })
    return tellOfFavor(context, faction, {
      summary: `${purse.name} asked ${stored.name} for ${entry.name} (${entry.cost} Favor)`,
      purseId: purse.id,
    })
  },
})

/** The DM records something that was agreed at the table. */
export const favorPurchase = defineCommand({
  kind: 'favor-purchase',
  onlyDm: 'Only the DM can record a favor purchase.',
  playerLinkRefusal,
  schema: z.strictObject({ ...wish, reply: text }),
  describe: ({ cost, factionId: key }) => `Record a favor purchase (${cost} Favor) · faction ${key}`,
  // Looks for another purchase like this one: same entry, same character, recorded directly.
  // Approved requests lack the direct mark and don't count, and the command's own ID is left out
  // so that it can't match itself.
  alike: ({ journal }, { id: requestId, factionId: key, entryId, characterId }) =>
    latestOf(
      findById(journal.factions ?? [], key)?.favorRequests ?? [],
      (one) =>
        one.id !== requestId && one.direct === true && one.entryId === entryId && one.characterId === characterId,
    ),
  terms: priceTerms,
  run(context, { id: requestId, reply, ...asked }) {
    const { faction, stored } = openFaction(context, asked.factionId)
    const { entry, purse } = offered(context, stored, asked)
    must(!findById(stored.favorRequests ?? [], requestId), 'This purchase is already recorded.')
    const left = spendFavor(faction, stored, purse, entry.cost)
    const request = requestFor(entry, purse, requestId, context.now)
    // The request is stored as decided, with one time for both moments, and takes the secret along
    // so that a later change of the entry doesn't touch it.
    addRequest(faction, {
      ...request,
      status: 'approved',
      direct: true,
      decidedAt: context.now,
      ...(reply && { reply }),
      ...(entry.secret && { secret: entry.secret }),
    })
    tellOfFavor(context, faction, { summary: spentText(purse.name, stored, request, left), purseId: purse.id })
  },
})

/**
 * Takes back a pending request. There is no Favor to return, since asking took none. The record
 * stays, marked as withdrawn, until addRequest needs its place.
 */
export const favorWithdraw = defineCommand({
  kind: 'favor-withdraw',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({ factionId, requestId: id }),
  describe: ({ factionId: key }) => `Withdraw a favor request · faction ${key}`,
  run(context, { factionId: key, requestId }) {
    const { faction, stored } = openFaction(context, key)
    const { request, name } = waitingRequest(context, faction, requestId)
    Object.assign(request, { status: 'withdrawn', decidedAt: context.now } satisfies Partial<FavorRequest>)
    tellOfFavor(context, faction, {
      summary: `${name} withdrew a request to ${stored.name} for ${request.name}`,
      purseId: request.characterId,
    })
  },
})

/** The DM agrees, which spends the favor and tells the secret, or declines. */
export const favorDecision = defineCommand({
  kind: 'favor-decision',
  onlyDm: 'Only the DM can approve or decline favor requests.',
  answers: 'favor',
  playerLinkRefusal,
  schema: z.strictObject({ factionId, requestId: id, approve: z.boolean(), reply: text }),
  describe: ({ approve, factionId: key }) => `${approve ? 'Approve' : 'Decline'} a favor request · faction ${key}`,
  run(context, { factionId: key, requestId, approve, reply }) {
    const { faction, stored } = openFaction(context, key)
    const { request, name } = waitingRequest(context, faction, requestId)
    const purseId = request.characterId
    const decided = { decidedAt: context.now, ...(reply && { reply }) }
    // Declining comes before the check for a player character, so a request whose character has
    // stopped being one can still be settled.
    if (!approve) {
      Object.assign(request, { status: 'declined', ...decided } satisfies Partial<FavorRequest>)
      const summary = `${stored.name} declined ${name}'s request for ${request.name}`
      return tellOfFavor(context, faction, { summary, purseId })
    }
    const purse = playerCharacter(
      context,
      purseId,
      'This character is no longer a player character. Decline the request instead.',
    )
    // The charge is the price at which the favor was asked for: a request made at 2 takes 2 even
    // if the entry costs 5 by now.
    const left = spendFavor(faction, stored, purse, request.cost)
    // An entry still on the list gives its present secret; the copy in the request serves once the
    // entry is gone.
    const { secret } = findById(stored.favorMarket ?? [], request.entryId) ?? request
    const approved = { status: 'approved', ...decided, ...(secret && { secret }) } as const
    Object.assign(request, approved satisfies Partial<FavorRequest>)
    return tellOfFavor(context, faction, { summary: spentText(purse.name, stored, request, left), purseId })
  },
})

/** The faction, if whoever acts may deal with it. */
function openFaction(context: CommandContext, key: string) {
  const found = factionOf(context, key)
  const isDm = context.actor.role === 'dm'
  // A player gets the same sentence for a missing, hidden or deleted faction, so the refusal
  // doesn't tell which it is. The DM hears the real reason and may work on a hidden faction.
  if (!found) return refuse(isDm ? 'This faction no longer exists. Refresh.' : notOnOffer)
  must(isDm || (!found.stored.hidden && !found.stored.deleted), notOnOffer)
  must(!found.stored.deleted, 'Restore this faction before changing its favor market.')
  return found
}

/** A favor is asked for at the price that was seen. */
function priceTerms(
  { journal: { factions = [] } }: CampaignTable,
  { factionId: key, entryId, cost }: Wish & { factionId: string; cost: number },
): Terms {
  const entry = findById(findById(factions, key)?.favorMarket ?? [], entryId)
  // The key is the sentence to refuse with, the value the present price beside the one that was
  // sent. An entry at 2 Favor and a sent cost of 1 give the pair 2 and 1, and the sentence names
  // 2.
  return {
    [`The price of ${entry?.name} changed to ${entry?.cost} Favor. Refresh; nothing was spent.`]: [entry?.cost, cost],
  }
}

interface Wish {
  entryId: string
  characterId: string
}

/** What is asked for, and for whom, as it is on offer now. */
function offered(context: CommandContext, faction: Faction, { entryId, characterId }: Wish) {
  const { actor } = context
  const isDm = actor.role === 'dm'
  must(isDm || actor.purseIds.includes(characterId), 'You can only ask for favors for your own character.')
  const purse = playerCharacter(context, characterId, 'Choose a player character.')
  const entry = findById(faction.favorMarket ?? [], entryId)
  if (!entry || (!isDm && (entry.hidden || !entry.available))) return refuse(notOnOffer)
  // Approved and declined requests hold their places for good. Withdrawn ones aren't counted, and
  // passing this check means that a full ledger has a withdrawn one for addRequest to drop.
  must(
    (faction.favorRequests ?? []).filter(isKept).length < mostFavorRequests,
    isDm
      ? `${faction.name} has 300 favor requests on record, kept as history. Add a new faction for further favors.`
      : "This faction's request ledger is full. Ask the DM; nothing was spent.",
  )
  return { entry, purse }
}

/** A request that nobody has decided, with its character's name. */
function waitingRequest(context: CommandContext, faction: Faction, requestId: string) {
  // Callers write to the request they get back, so they pass the editable faction and not stored.
  const request = faction.favorRequests?.find((candidate) => candidate.id === requestId)
  if (!request || !context.owns(request.characterId)) return refuse('This request no longer exists. Refresh.')
  // Keeps a request from being decided twice, and so from being charged twice.
  must(request.status === 'pending', `This request was already ${request.status}. Nothing changed.`)
  return { request, name: findById(context.before.purses, request.characterId)?.name ?? 'A character' }
}

/**
 * Copies name, kind and cost, so later edits of the entry leave the request as it was. The secret
 * stays out until it is added on approval, or when the entry is removed.
 */
function requestFor({ id: entryId, name, kind, cost }: FavorMarketEntry, purse: Purse, requestId: string, at: number) {
  return { id: requestId, entryId, name, kind, cost, characterId: purse.id, at }
}

/** What was withdrawn makes room for others, or somebody who asks often enough leaves nothing for anybody. */
const isKept = ({ status }: FavorRequest) => status !== 'withdrawn'

function addRequest(faction: Faction, request: FavorRequest): void {
  faction.favorRequests ??= []
  const { favorRequests } = faction
  // New requests go to the end, so the first withdrawn one found is the one added earliest. It is
  // dropped just when the ledger is full.
  const withdrawn = favorRequests.findIndex((known) => !isKept(known))
  if (favorRequests.length >= mostFavorRequests && withdrawn >= 0) favorRequests.splice(withdrawn, 1)
  favorRequests.push(request)
}

function assertFavor(faction: Faction, { id: purseId, name }: Purse, cost: number): void {
  const { favor } = factionStanding(faction, purseId)
  must(favor >= cost, `${name} has only ${favor} Favor with ${faction.name}; this costs ${cost}.`)
}

/** Takes the favor from the character, and gives what is left. */
function spendFavor(faction: Faction, stored: Faction, purse: Purse, cost: number): number {
  assertFavor(stored, purse, cost)
  const { renown, favor } = factionStanding(stored, purse.id)
  // Standing is written as a pair, so renown is passed along unchanged. A balance of 2 less a cost
  // of 2 stores 0.
  setStanding(faction, purse.id, renown, favor - cost)
  return favor - cost
}

/**
 * Gives, for example, "Ana: Favor with The Guild −2 (now 0) · Safe house".
 */
function spentText(name: string, faction: Faction, request: Pick<FavorRequest, 'cost' | 'name'>, left: number): string {
  return `${name}: Favor with ${faction.name} \u2212${request.cost} (now ${left}) · ${request.name}`
}

function tellOfFavor(context: CommandContext, faction: Faction, event: { summary: string; purseId: string }): void {
  tellOfFaction(context, faction, { ...event, kind: 'request' })
}

/**
 * Trims both texts and leaves out one that ends up blank, so a missing field is the one form of
 * having no secret or no note.
 */
function withoutBlanks({ secret = '', note = '', ...entry }: FavorMarketEntry): FavorMarketEntry {
  return { ...entry, ...(secret.trim() && { secret: secret.trim() }), ...(note.trim() && { note: note.trim() }) }
}
