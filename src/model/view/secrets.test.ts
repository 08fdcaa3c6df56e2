import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { canonicalJson } from '../base/canonical-json.ts'
import { createDraft, finishDraft } from '../base/draft.ts'
import { deepFreeze } from '../base/frozen.ts'
import { findById } from '../base/index-of-id.ts'
import { attempt, Refusal } from '../base/refusal.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable, TableDraft } from '../records/campaign-table.ts'
import type { ServiceOrderRequest } from '../records/places/service-order-request.ts'
import { quoteServiceOrder } from '../rules/services/quote-service-order.ts'
import { quoteRumourPurchase } from '../rules/services/rumours.ts'
import { diffToPatch } from '../rules/patch/diff-to-patch.ts'
import { tradeEconomyFingerprint } from '../rules/trade/trade-fingerprints.ts'
import { shipFingerprint } from '../rules/fleet/ship-fingerprint.ts'
import { lootReturnFingerprint } from '../rules/treasure/loot-return.ts'
import { dm, player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import type { CommandMaker } from '../testing/random/command-maker.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { randomFinanceCommands } from '../testing/random/finance-commands.ts'
import { randomCommands } from '../testing/random/random-commands.ts'
import { fundSecrets } from '../testing/secrets/fund-secrets.ts'
import type { Secret, Truth } from '../testing/secrets/secret.ts'
import { secrets } from '../testing/secrets/secrets.ts'
import { playerView } from './player-view.ts'
import { recapText } from './recap/recap-text.ts'
import { buildSessionRecap } from './recap/session-recap.ts'
import { unchecked } from '../testing/unchecked.ts'

const ana = player('ana', 'fund')
/** By default, the party's money and properties are the DM's to look after. */
const anaAlone = player('ana')
// Where people take turns, they go by name: a hidden one has the same place in both campaigns.
const truth = { text: 'The first truth', copper: 111, extra: false }
const otherTruth = { text: 'The other secret', copper: 99_999, extra: true }

/** A secret debt shows in the borrower's purse once something is paid, so finances are left alone here. */
const finances: readonly CommandMaker[] = randomFinanceCommands
const commands = randomCommands.filter((maker) => !finances.includes(maker))

const viewOf = (table: CampaignTable, viewer: Actor = ana) => playerView(table, viewer, { directory: true })

function campaignWith(facts: Truth, further: readonly Secret[] = []): CampaignTable {
  const draft = createDraft(randomCampaign()) as TableDraft
  for (const secret of [...further, ...secrets]) secret(draft, facts)
  return finishDraft(draft) as CampaignTable
}

/** What a player's device hears of a change. */
const news = (before: CampaignTable, after: CampaignTable) =>
  canonicalJson([diffToPatch(before, after), before.notes === after.notes ? [] : after.notes])

/** What a command says that players may come to know by it. */
interface Told {
  kind: string
  purseId?: unknown
  sheetVisible?: unknown
  lots?: unknown
  position?: unknown
}

/**
 * The DM may let players know: who trades in secret, what the sheet of a companion says, how much of the orb is left for
 * them, whose till they deal with, and every place, by taking them off the map to none in particular.
 */
const isReveal = ({ kind, purseId, sheetVisible, lots, position, ...command }: Told) =>
  kind === 'black-market' ||
  (kind === 'party-map-position' && position === null) ||
  (purseId === 'mira' && sheetVisible === true) ||
  (/^(?:trade-offer$|estate-|ship-)/.test(kind) &&
    (purseId === 'till' || JSON.stringify(command).includes('"till"'))) ||
  (kind === 'loot-resolve' && JSON.stringify(lots).includes('"orb"'))

/** The fields of a random command; none when what somebody planned can't even be asked for, or when it tells secrets. */
function made(table: CampaignTable, maker: CommandMaker | undefined, chance: Chance): object {
  try {
    const command = maker?.(table, chance)
    return command && !isReveal(command) ? command : {}
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return {}
  }
}

/** The same from the DM of the other campaign, who writes and reviews what is true there. */
function ofOtherDm(command: object, table: CampaignTable): object {
  const theirs = JSON.parse(JSON.stringify(command).replaceAll(truth.text, otherTruth.text)) as Reviewed
  const {
    kind,
    purseId = '',
    to,
    before,
    propertyId = '',
    holdingId,
    orderId,
    providerId = '',
    offerKey = '',
    rumourId = '',
    request,
  } = theirs
  if (kind === 'loot-return') return { ...theirs, expect: lootReturnFingerprint(table, purseId, to?.fundId ?? '') }
  if (kind === 'trade-season-plan') return { ...theirs, before: tradeEconomyFingerprint(table) }
  if (kind?.startsWith('ship-') && /^[0-9a-f]{16}$/.test(String(before)))
    return { ...theirs, before: shipFingerprint(table, propertyId) }
  if (kind === 'npc-remove-item')
    return { ...theirs, before: canonicalJson(table.holdings.find(({ id }) => id === holdingId) ?? null) }
  const order = table.journal.services?.orders.find(({ id }) => id === orderId)
  if (order) return { ...theirs, before: order }
  const quote = attempt(() =>
    request
      ? quoteServiceOrder(table, providerId, offerKey, purseId, request)
      : quoteRumourPurchase(table, providerId, rumourId, purseId),
  )
  const isPurchase = kind === 'service-order' || kind === 'service-rumour'
  return isPurchase && typeof quote !== 'string' ? { ...theirs, before: quote.before } : theirs
}

/** What a command tells of the records that its DM looked at. */
interface Reviewed {
  kind?: string
  purseId?: string
  to?: { fundId: string }
  before?: unknown
  propertyId?: string
  holdingId?: string
  orderId?: string
  providerId?: string
  offerKey?: string
  rumourId?: string
  request?: ServiceOrderRequest
}

/** The same from a doctored client: it names records that the player doesn't see, some of which only one campaign has. */
function tampered(command: object, table: CampaignTable, chance: Chance): object {
  const { purses, holdings, shops, stock, listings } = table
  const stores: readonly (readonly { readonly id: string }[])[] = [purses, holdings, shops, stock, listings]
  const swap = (_key: string, value: unknown): unknown => {
    const store = stores.find((list) => list.some(({ id }) => id === value))
    return store && chance.below(6) === 0 ? chance.pick(store)?.id : value
  }
  return JSON.parse(JSON.stringify(command), swap) as object
}

function outcome(table: CampaignTable, actor: Actor, command: unknown): { after: CampaignTable; refusal?: string } {
  try {
    return { after: applyCommand(table, actor, unchecked(command), { source: 'local', random: () => 50 }) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { after: table, refusal: error.message }
  }
}

const allEvenings = { id: 'all', name: 'All evenings', startedAt: 0 }
const ownRecap = (table: CampaignTable, viewer: Actor) =>
  recapText(buildSessionRecap(viewOf(table, viewer), allEvenings, { kind: 'player', purseIds: viewer.purseIds }))
/** The draft that the DM may share as it is. */
const partyRecap = (table: CampaignTable) => recapText(buildSessionRecap(table, allEvenings, { kind: 'party' }))

beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }))
afterEach(() => void vi.useRealTimers())

/** Why the DM does something with the party's money and properties is as secret as they are. */
function inSecret(planned: object): object {
  const isPayment = 'kind' in planned && planned.kind === 'post'
  const command = isPayment ? { ...planned, purseId: 'fund' } : planned
  const text = JSON.stringify(command)
  if (!/"(?:fund|mill|gull)"/.test(text) || text.includes('"ana"') || text.includes('"estate-job')) return command
  return {
    ...command,
    ...('summary' in command && { summary: truth.text }),
    ...('reason' in command && { reason: truth.text }),
  }
}

/**
 * Whoever is given something of the party's learns what it is. So does whoever pays for it or goes aboard, and everybody
 * hears what is handed out of the pool.
 */
const letsIn = /"kind":"(?:estate-(?:delivery|letter)|ship-board|loot-re)/

/** The DM takes back each movement of money that a command brought. */
const undone = (before: CampaignTable, after: CampaignTable): unknown[] =>
  after.ledger
    .filter(({ id }) => before !== after && !findById(before.ledger, id))
    .map((line) => ({
      id: `undo-${line.id}`,
      kind: 'ledger-void',
      target: { kind: 'ledger', id: line.id },
      before: canonicalJson(line),
      reason: 'A slip',
    }))

test.each([
  [1, 'looks after the party’s fund', ana, []],
  [2, 'looks after the party’s fund', ana, []],
  [3, 'has only a character', anaAlone, [fundSecrets]],
])('a player can’t tell two campaigns apart that differ in secrets (seed %i: who %s)', (seed, _, viewer, further) => {
  const chance = new Chance(seed * 104_729)
  let one = campaignWith(truth, further)
  let other = campaignWith(otherTruth, further)
  const seen = (table: CampaignTable) => viewOf(table, viewer)
  let [oneView, otherView] = [seen(one), seen(other)]
  expect(canonicalJson(oneView)).toBe(canonicalJson(otherView))
  let applied = 0
  for (let round = 0; round < 1500; round += 1) {
    const isHidden = (id: string) => !findById(oneView.holdings, id) && findById(one.holdings, id)
    const actor = chance.below(3) ? dm : viewer
    const maker = commands[round % commands.length]
    const planned = actor === dm ? made(one, maker, chance) : tampered(made(oneView, maker, chance), other, chance)
    const command = { ...(actor === dm && viewer === anaAlone ? inSecret(planned) : planned), id: `r${round}` }
    vi.advanceTimersByTime(1000)
    const theirs = actor === dm ? ofOtherDm(command, other) : command
    const [first, second] = [outcome(one, actor, command), outcome(other, actor, theirs)]
    if (first.refusal === undefined) applied += 1
    const doing = `${actor.role} ${canonicalJson(command)}`
    if (viewer === anaAlone && (letsIn.test(doing) || seen(first.after).holdings.some(({ id }) => isHidden(id))))
      continue
    if (actor === viewer) expect(first.refusal, doing).toBe(second.refusal)
    else expect(first.refusal === undefined, doing).toBe(second.refusal === undefined)

    const [oneAfter, otherAfter] = [seen(first.after), seen(second.after)]
    const patch = news(oneView, oneAfter)
    expect(patch, doing).toBe(news(otherView, otherAfter))
    expect(patch).not.toContain(truth.text)
    const takenBack = [undone(one, first.after), undone(other, second.after)]
    for (const [place, undo] of takenBack[0]?.entries() ?? []) {
      const after = [outcome(first.after, dm, undo).after, outcome(second.after, dm, takenBack[1]?.[place]).after]
      const [oneUndone = one, otherUndone = other] = after
      const told = news(oneAfter, seen(oneUndone))
      expect(told, `undone: ${doing}`).toBe(news(otherAfter, seen(otherUndone)))
      expect(told).not.toContain(truth.text)
    }
    ;[one, other, oneView, otherView] = [first.after, second.after, oneAfter, otherAfter]
    // What a view keeps of the one before never makes it another than a first look would.
    if (round % 25 === 0)
      expect(canonicalJson(oneView), doing).toBe(canonicalJson(seen(deepFreeze(structuredClone(one)))))
  }
  expect(canonicalJson(oneView)).toBe(canonicalJson(otherView))
  // Whatever the fund had a part in stands in the party's draft, which the DM reads first.
  for (const readRecap of viewer === anaAlone ? [ownRecap] : [ownRecap, partyRecap]) {
    expect(readRecap(one, viewer)).toBe(readRecap(other, viewer))
    expect(readRecap(one, viewer)).toMatch(/^All evenings\n\n(?!Nothing recorded)/)
  }
  // In a campaign that isn't sound every command is refused, and nothing is proved.
  expect(applied).toBeGreaterThan(300)
})

/** What players may try to find by its id. Who missed the last of an offer hears that it is sold. */
const findable = ({ journal, ...stores }: CampaignTable): readonly (readonly { readonly id: string }[])[] => [
  stores.purses,
  stores.holdings,
  stores.shops,
  stores.stock,
  stores.listings.filter(({ quantity }) => quantity !== 0),
  journal.market?.locations ?? [],
  journal.tradeEconomy?.exchanges ?? [],
  journal.services?.providers ?? [],
]

test('what is hidden from a player answers like what isn’t there', () => {
  const chance = new Chance(7919)
  let table = campaignWith(otherTruth)
  let tried = 0
  for (let round = 0; round < 1500; round += 1) {
    vi.advanceTimersByTime(1000)
    const maker = randomCommands[round % randomCommands.length]
    const actor = chance.below(3) ? dm : ana
    const view = viewOf(table)
    const command = { ...made(actor === dm ? table : view, maker, chance), id: `r${round}` }
    const text = JSON.stringify(command)
    const shown = actor === dm ? [] : findable(view)
    for (const [place, records] of shown.entries()) {
      const hidden = findable(table)[place]?.filter(({ id }) => !records.some((record) => record.id === id)) ?? []
      for (const { id } of records.filter((record) => text.includes(`"${record.id}"`))) {
        const answer = (other: string) => {
          const swapped = (value: unknown) => (value === id ? other : value)
          const swap = (key: string, value: unknown): unknown => {
            if (Array.isArray(value)) return key.endsWith('Ids') ? value.map(swapped) : value
            return /id$/i.test(key) ? swapped(value) : value
          }
          return outcome(table, ana, JSON.parse(text, swap)).refusal
        }
        const expected = answer('nothing')
        for (const other of hidden) expect(answer(other.id), `${other.id} for ${id} in ${text}`).toBe(expected)
        tried += hidden.length
      }
    }
    table = outcome(table, actor, command).after
  }
  expect(tried).toBeGreaterThan(300)
})
