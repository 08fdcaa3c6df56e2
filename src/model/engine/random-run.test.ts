import { expect, test } from 'vitest'
import { describeRecoveryCommand } from '#storage/device/room/recovery-preview.ts'
import { removePurse } from '#storage/ops/purse-edits.ts'
import { applyEdit } from '#storage/rules/apply-edit.ts'
import { canonicalJson } from '../base/canonical-json.ts'
import { coinsToCopper } from '../base/money/coins.ts'
import { findById } from '../base/index-of-id.ts'
import { attempt, Refusal } from '../base/refusal.ts'
import { checkBackupReferences } from '../checks/backup/check-backup-references.ts'
import { validateTable } from '../checks/validate-table.ts'
import type { ApplyOptions } from '../commands/apply-options.ts'
import { isForAnyTurn } from '../commands/define-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { allDistinct } from '../records/fields.ts'
import { readFleet } from '../records/fleet/fleet-state.ts'
import type { Holding } from '../records/items/holding.ts'
import { readTradeEconomy } from '../records/trade/trade-economy.ts'
import { waitingReviews } from '../rules/review/review-queue.ts'
import { toldSummary } from '../rules/ledger/told-summary.ts'
import { characterLocationId } from '../rules/party/character-location.ts'
import { characterPlacement } from '../rules/party/character-placement.ts'
import { groupShipId } from '../rules/party/group-members.ts'
import { dm, player } from '../testing/campaign.ts'
import { byOtherClock } from '../testing/other-clock.ts'
import { Chance } from '../testing/random/chance.ts'
import { drawnOf } from '../testing/random/drawn-of.ts'
import { expectDoneBesideOthers } from '../testing/random/everyday-acts.ts'
import { expectOffersKept, hasMoved } from '../testing/random/expect-offers-kept.ts'
import { expectUnseenUnknown } from '../testing/random/expect-unseen-unknown.ts'
import { randomImports } from '../testing/random/import-commands.ts'
import { toldFault, wordFault } from '../testing/random/plain-words.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { randomCommands } from '../testing/random/random-commands.ts'
import { randomAward } from '../testing/random/random-encounter.ts'
import { RequestWatch } from '../testing/random/request-watch.ts'
import { unchecked } from '../testing/unchecked.ts'
import { listedByName } from '../view/listed-by-name.ts'
import { playerView } from '../view/player-view.ts'
import { applyCommand } from './apply-command.ts'
import { awardEncounter } from './award-encounter.ts'
import { vocabulary } from './vocabulary.ts'

const allMoney = (table: CampaignTable) => table.purses.reduce((sum, purse) => sum + coinsToCopper(purse.coins), 0)

/** What the ledger tells of one command. */
function newLines(before: CampaignTable, after: CampaignTable) {
  const old = new Set(before.ledger)
  return after.ledger.filter((line) => !old.has(line))
}

/** All that somebody reads of it: what happened, what it cost, what was said, and what is left of it while it is unsent. */
function expectPlainWords(before: CampaignTable, after: CampaignTable, command: object): void {
  const old = new Set(before.journal.events)
  const told = [
    ...[...after.journal.events.filter((event) => !old.has(event)), ...newLines(before, after)].map(({ summary }) =>
      toldSummary(summary),
    ),
    after.notes.at(-1)?.text ?? '',
    describeRecoveryCommand(command, [after, before]),
  ]
  expect(told.flatMap((text) => toldFault(text) ?? [])).toEqual([])
}

/** What a random command may say; an award is none of the vocabulary, but changes the campaign by the same rules. */
interface RandomCommand {
  kind: string
  award?: ReturnType<typeof randomAward>
  quantity?: number
  lots?: readonly ({ quantity?: number } | undefined)[]
}

interface RandomMaker {
  (table: CampaignTable, chance: Chance): RandomCommand
  isPlayersAlone?: true
}

const award: RandomMaker = (table, chance) => ({ kind: 'encounter-award', award: randomAward(table, chance) })
const makers: readonly RandomMaker[] = [award, ...randomCommands, ...randomImports]

function apply(
  table: CampaignTable,
  actor: Actor,
  command: { id: string; award?: ReturnType<typeof randomAward> },
  options: ApplyOptions,
): CampaignTable {
  if (!command.award) return applyCommand(table, actor, unchecked(command), options)
  const { encounter: body, xp } = command.award
  const kept = { id: 'local-e', status: 'review', revision: 0, award: null, body } as const
  return awardEncounter(table, actor, kept, { revision: 0, receiptId: command.id, xp }).table
}

/** What both sides agreed to: here players get things of others. */
const trades = ['trade-decision', 'npc-barter-offer', 'npc-barter-decide', 'trade-buy', 'trade-sell']
/** Commands that move money and goods only between purses. */
const inside = new Set([
  ...trades,
  'npc-barter-resolve',
  'give',
  'coin-split',
  'coin-exchange',
  'restock',
  'loan',
  'payment-request',
  'loot-return',
  'estate-storage',
])

/** How many pieces there are with people and at exchanges, and how many of them a command sells to shops. */
const allGoods = ({ holdings, journal }: CampaignTable) =>
  holdings.reduce((sum, { quantity }) => sum + quantity, 0) + exchangeStock(journal.tradeEconomy)
const exchangeStock = ({ exchanges } = readTradeEconomy(undefined)) =>
  exchanges.flatMap(({ offers }) => offers).reduce((sum, { stock }) => sum + stock, 0)
const sold = ({ kind, quantity = 0, lots = [] }: RandomCommand) =>
  kind === 'sell' ? quantity : kind === 'sale-split' ? lots.reduce((sum, lot) => sum + (lot?.quantity ?? 0), 0) : 0

/** What players may do. */
const forPlayers = Array.from(vocabulary.values()).flatMap((command) => (command.forPlayers ? command.kind : []))

/** Two players, so that one's wish to leave is the other's to vote on. */
const players = [player('ana', 'fund'), { ...player('ben', 'fund'), id: 'ben-seat' }]
const requests = new RequestWatch(players)

/** What others own, in copper and in pieces: no player takes from it. What lies in a store is there for its users. */
const ofOthers = ({ purses, holdings }: CampaignTable, own: readonly string[]) =>
  purses
    .filter(({ id }) => !own.includes(id))
    .flatMap(({ id, coins }) => [
      coinsToCopper(coins),
      holdings.reduce((sum, holding) => sum + (holding.purseId === id && !holding.custody ? holding.quantity : 0), 0),
    ])

/** A trade that is taken back leaves everybody with what they had. */
function expectReversible(before: CampaignTable, after: CampaignTable): void {
  const { receipts, exchanges } = readTradeEconomy(after.journal.tradeEconomy)
  const receipt = receipts.at(-1)
  const target = { kind: 'trade', id: receipt?.id ?? '' } as const
  const correction = {
    id: 'back',
    kind: 'ledger-void' as const,
    target,
    before: canonicalJson(receipt),
    reason: 'A slip',
  }
  const back = applyCommand(after, dm, correction, { source: 'local' })
  const belongings = ({ purses, holdings, journal }: CampaignTable) => [
    purses.map(({ id, coins }) => [id, coinsToCopper(coins)]),
    holdings,
    readTradeEconomy(journal.tradeEconomy).exchanges,
  ]
  expect(exchanges).not.toEqual(readTradeEconomy(before.journal.tradeEconomy).exchanges)
  expect(belongings(back)).toEqual(belongings(before))
}

/** Whatever people made of their campaign, a backup of it can be restored. */
function expectRestorable(text: string): void {
  const table = validateTable(JSON.parse(text))
  expect(table && checkBackupReferences(table, { books: [], articles: [] })).toEqual([])
}

/** A device takes over what its seat may see only when all of that is sound. */
function expectTaken(table: CampaignTable): void {
  for (const actor of players) {
    const view = JSON.stringify(playerView(table, actor, { directory: true }))
    expect(validateTable(JSON.parse(view))).not.toBeNull()
  }
}

/** Players' pictures go by what counts them: an old one must never pass for what they see now. */
function expectNewRevisions(before: CampaignTable, after: CampaignTable): void {
  for (const map of after.journal.world?.maps ?? []) {
    const was = before.journal.world?.maps.find(({ id }) => id === map.id)
    if (was?.tabletop && was.tabletop.drawing === map.tabletop?.drawing)
      expect(drawnOf(after, map)).toBe(drawnOf(before, was))
  }
}

/** Whoever is aboard is where the ship is, and nowhere else. */
function expectAboard(table: CampaignTable): void {
  for (const { purseId, propertyId } of readFleet(table.journal.fleet).aboard) {
    const { inParty, groupId, shipId } = characterPlacement(table, { id: purseId })
    const ship = table.holdings.find(({ id }) => id === propertyId)
    expect([shipId, characterLocationId(table, { id: purseId })]).toEqual([propertyId, ship?.locationId ?? null])
    if (inParty) expect(groupShipId(table, groupId ?? '')).toBe(propertyId)
  }
}

/** What a room prepared out of its own campaign, it reviews against that: it never meets a device's times. */
const preparedInRoom = ['downtime-apply', 'trade-season-approve']

/**
 * What a device shows as done, its room has to do, though all that was done shortly before has other times there. Some
 * commands go there first.
 */
function expectDoneInRoom(table: CampaignTable, actor: Actor, command: { id: string; kind: string }): void {
  if (vocabulary.get(command.kind)?.goesAlone || preparedInRoom.includes(command.kind)) return
  const options = { source: 'server', random: () => 50, playerSeats: players } as const
  expect(() => apply(byOtherClock(table), actor, command, options), command.kind).not.toThrow()
}

/**
 * What the room does for a player, the player's device shows first, though its copy lacks much. Some commands it only
 * sends, and what names a record as it was names it as the device has it.
 */
function expectShownOnDevice(table: CampaignTable, actor: Actor, command: { id: string; kind: string }): void {
  const definition = vocabulary.get(command.kind)
  if (definition?.goesAlone || isForAnyTurn(definition, actor) || 'before' in command) return
  const copy = playerView(table, actor, { directory: true })
  expect(() => apply(copy, actor, command, { preview: true }), JSON.stringify(command)).not.toThrow()
}

/** A sage may have told its owner what it is. */
const isKnownRelic = ({ name, unidentified }: Holding) => name === 'Relic of Doom' && !unidentified

/** Of each kind some: whoever sees that others did the same may mean it again. */
const repeated = new Map<string, number>()

function expectMeantAgain(table: CampaignTable, command: { id: string; kind: string }): void {
  const definition = vocabulary.get(command.kind)
  const count = repeated.get(command.kind) ?? 0
  if (!definition?.alike || count === 8) return
  repeated.set(command.kind, count + 1)
  for (const actor of [dm, ...(definition.alikeForPlayers ? players : [])]) {
    const shown = actor.role === 'dm' ? table : playerView(table, actor, { directory: true })
    const again = { ...command, id: `${command.id}-again` }
    const seenAlike = definition.alike(shown, unchecked(again))?.id ?? null
    const options = { source: 'server', random: () => 50, playerSeats: players } as const
    const second = attempt(() => applyCommand(table, actor, unchecked({ ...again, seenAlike }), options))
    expect(typeof second === 'string' ? second : '', JSON.stringify([actor, again])).not.toMatch(/just done the same/)
  }
}

/** Of each kind some: both devices of the DM record it before either hears of the other. */
const recordedTwice = new Map<string, number>()

/** Of what the party shares, each takes one; and what the DM writes anew stands beside the first, for all to see. */
const isForEach = (
  { purses, holdings }: CampaignTable,
  command: { id: string; purseId?: string; holdingId?: string },
) => {
  const purseId = command.purseId ?? findById(holdings, command.holdingId ?? '')?.purseId
  return findById(purses, purseId ?? '')?.kind === 'party'
}
const writtenAnew = new Set(['character', 'npc-item'])

function expectCountedOnce(table: CampaignTable, command: { id: string; kind: string }): void {
  const definition = vocabulary.get(command.kind)
  const count = recordedTwice.get(command.kind) ?? 0
  if (!definition || count === 6 || writtenAnew.has(command.kind) || isForEach(table, command)) return
  recordedTwice.set(command.kind, count + 1)
  const other = { ...command, id: `${command.id}-other` }
  const seen = definition.alike && { seenAlike: definition.alike(table, unchecked(other))?.id ?? null }
  const options = { source: 'server', random: () => 50, playerSeats: players } as const
  const once = attempt(() => apply(table, dm, command, options))
  const both = typeof once === 'string' ? once : attempt(() => apply(once, dm, { ...other, ...seen }, options))
  if (typeof once === 'string' || typeof both === 'string') return
  const counted = ({ purses, holdings }: CampaignTable) => [
    purses.map(({ id, coins }) => [id, coinsToCopper(coins)]),
    holdings.map(({ id, quantity, purseId }) => [id, quantity, purseId]),
  ]
  expect(counted(both), JSON.stringify(command)).toEqual(counted(once))
}

/** Of each kind that is saved whole some: both devices of the DM do it, one of them without a line. */
const savedTwice = new Map<string, number>()

function expectSavedBeside(table: CampaignTable, maker: RandomMaker, command: { id: string; kind: string }): void {
  const count = savedTwice.get(command.kind) ?? 0
  if (!vocabulary.get(command.kind)?.saves || count === 12) return
  savedTwice.set(command.kind, count + 1)
  const other = { ...maker(listedByName(table), new Chance(count)), id: `${command.id}-beside` }
  const options = { source: 'server', random: () => 50, playerSeats: players } as const
  // They may clash, which is told. Anything but a refusal would come again with every try to send it.
  attempt(() => apply(apply(table, dm, other, options), dm, command, options))
}

const applied = new Set<string>()

/** How often each kind was tried with what players don't see: where one of them could do it, and in all. */
const triedUnseen = new Map<string, { done: number; all: number }>()

function tryUnseen(table: CampaignTable, command: { id: string; kind: string }): void {
  const { done, all } = triedUnseen.get(command.kind) ?? { done: 0, all: 0 }
  if (done === 1 || all === 3) return
  const doneBy = (actor: Actor) => (other: { id: string }) =>
    apply(table, actor, other, { source: 'server', random: () => 50, playerSeats: players })
  const doer = players.find((actor) => typeof attempt(() => doneBy(actor)(command)) !== 'string')
  const actor = doer ?? players[0] ?? dm
  expectUnseenUnknown(table, actor, command, doneBy(actor))
  triedUnseen.set(command.kind, { done: done + (doer ? 1 : 0), all: all + 1 })
}

/** Kinds of which none succeeded yet. */
const untried = () => [...vocabulary.keys(), 'encounter-award'].filter((kind) => !applied.has(kind))

/** What readers and checks of the whole campaign say about the very thing that was asked. */
const answersByChecks: Partial<Record<string, RegExp>> = {
  'character-position': /group can't be left empty/,
  'estate-job': /cannot be booked for more than one full downtime day/,
  'map-save': /linked destination|parent map|default map|containment/,
  'market-location':
    /^Choose a region|exchange location is missing|^A placed record is missing|: A (?:courier destination|coach route) needs/,
  'npc-create': /^NPC account or location/,
  'npc-save': /group can't be left empty/,
  'service-provider': /: A service provider needs/,
  'ship-board': /group can't be left empty/,
  'ship-board-review': /group can't be left empty/,
  'ship-voyage': /only one ongoing voyage/,
  'shop-location': /(?:^|: )A (?:service provider|smith profile) /,
  'smith-profile': /^A smith profile/,
  'trade-offer': /^Invalid trade inventory receipt/,
}

/** Any other sentence of theirs tells somebody of what they never touched, and keeps them from what they may do. */
function expectAnswer(kind: string, { message }: Refusal): void {
  expect(message, `Does this answer a “${kind}”? Then it joins \`answersByChecks\``).toMatch(
    answersByChecks[kind] ?? 'an answer of the command’s own',
  )
}

/** The DM's device has the whole campaign: what the room won't take, it doesn't keep for days without a line. */
function expectRefusedOnDevice(table: CampaignTable, command: { id: string; kind: string }): void {
  if (vocabulary.get(command.kind)?.goesAlone) return
  const copy = playerView(table, dm, { directory: true })
  expect(() => apply(copy, dm, command, { preview: true }), JSON.stringify(command)).toThrow(Refusal)
}

/** Kinds of requests that were tried with it. Others travel along on a journey, and of a favor the DM reads who is gone. */
const triedWithoutAsker = new Set<string>(['journey', 'favor'])

/** Once the DM removes a character, nothing that it asked for waits on in nobody's name. */
function expectGoneWithAsker(before: CampaignTable, after: CampaignTable, { purseIds: [purseId = ''] }: Actor): void {
  const known = new Set(waitingReviews(before).map(({ key }) => key))
  const asked = waitingReviews(after).filter(({ key, kind }) => !known.has(key) && !triedWithoutAsker.has(kind))
  const removed = asked.length > 0 && attempt(() => applyEdit(after, dm, removePurse(purseId)))
  if (!removed || typeof removed === 'string') return
  const names = new Map(waitingReviews(removed.table).map(({ key, who }) => [key, who]))
  for (const { key, kind, who } of asked) {
    expect(names.get(key) ?? who, `${key} still waits for the DM, though ${who} is gone`).toBe(who)
    triedWithoutAsker.add(kind)
  }
}

/** Some of what is done waited for a connection, while others went on. */
const daysAway = 3 * 24 * 3_600_000

/** What becomes of the campaign when somebody has tried one command. */
function playRound(table: CampaignTable, chance: Chance, round: number): CampaignTable {
  const maker = makers[round % makers.length]
  const text = round % 200 === 0 ? JSON.stringify(table) : ''
  if (text) expectRestorable(text)
  if (text) expectTaken(table)
  let command = { id: '', kind: '' }
  let actor: Actor = dm
  try {
    actor = !maker?.isPlayersAlone && chance.below(3) ? dm : (players[chance.below(5) < 3 ? 0 : 1] ?? dm)
    // Players mostly ask for what is theirs, or they would only be refused.
    const shown = listedByName(table)
    const purses = shown.purses.filter(
      ({ id }) => actor.role === 'dm' || actor.purseIds.includes(id) || !chance.below(4),
    )
    command = { kind: '', ...maker?.({ ...shown, purses }, chance), id: `r${round}` }
    const { kind } = command
    const after = apply(table, actor, command, {
      source: 'local',
      random: () => 1 + chance.below(100),
      playerSeats: players,
      // Of each kind some.
      ...((round + Math.floor(round / makers.length)) % 4 === 0 && { doneAt: Date.now() - daysAway }),
    })
    expect(allDistinct(after.journal.events.map((event) => event.id))).toBe(true)
    const lines = newLines(table, after)
    expect(allMoney(after) - allMoney(table)).toBe(lines.reduce((sum, { copper }) => sum + copper, 0))
    if (!table.holdings.some(isKnownRelic)) {
      const notes = after.notes.filter((note) => !table.notes.includes(note))
      expect(JSON.stringify([notes, lines.map(({ summary }) => summary)])).not.toContain('Relic of Doom')
    }
    expectPlainWords(table, after, command)
    if (inside.has(kind)) expect(allMoney(after)).toBe(allMoney(table))
    if (inside.has(kind) || sold(command) > 0) expect(allGoods(after)).toBe(allGoods(table) - sold(command))
    if (actor.role === 'dm') {
      if (maker) expectSavedBeside(table, maker, command)
      expectCountedOnce(table, command)
      requests.expectAnswered(table, after, kind)
      requests.expectHeldUpTold(table, after, kind)
      requests.expectWorkTold(table, after, kind)
      requests.expectNews(table, after, command)
    }
    if (actor.role === 'player') {
      requests.expectHeard(table, after, kind)
      expectGoneWithAsker(table, after, actor)
      expectShownOnDevice(table, actor, command)
      const left = ofOthers(after, actor.purseIds)
      const lost = ofOthers(table, actor.purseIds).some((had, index) => had > (left[index] ?? 0))
      expect(lost && !trades.includes(kind)).toBe(false)
    }
    if (kind === 'trade-buy' || kind === 'trade-sell') expectReversible(table, after)
    for (const { merchantPurse = 0 } of after.shops)
      expect(Number.isSafeInteger(merchantPurse) && merchantPurse >= 0).toBe(true)
    expectNewRevisions(table, after)
    expectAboard(after)
    if (!applied.has(kind)) expectDoneInRoom(table, actor, command)
    if (forPlayers.includes(kind)) tryUnseen(table, command)
    expectMeantAgain(after, command)
    const options = { source: 'local', random: () => 50, playerSeats: players } as const
    expectDoneBesideOthers(table, actor, command, (now, by, next) => apply(now, by, next, options))
    applied.add(kind)
    if (text) expect(JSON.stringify(table)).toBe(text)
    return after
  } catch (error) {
    // Whatever goes wrong with a command, it goes wrong in words.
    if (!(error instanceof Refusal)) throw error
    expect(wordFault(error.message)).toBeUndefined()
    if (/base\/reader\.ts|checks\/assert-campaign\.ts/.test(error.stack ?? '')) {
      expectAnswer(command.kind, error)
      if (actor.role === 'dm') expectRefusedOnDevice(table, command)
    }
    if (text) expect(JSON.stringify(table)).toBe(text)
    return table
  }
}

/** Each maker gets so many turns, unless less is enough. */
function play(seed: number, turns: number, isEnough?: () => boolean): void {
  const chance = new Chance(seed * 7919)
  let table = randomCampaign()
  requests.beginCampaign()
  for (let round = 0; round < turns * makers.length && !isEnough?.(); round += 1) {
    try {
      const before = table
      table = playRound(table, chance, round)
      const player = players[round % 2]
      // Those who only look for the rarest commands needn't look at this, too.
      if (player && !isEnough && hasMoved(before, table))
        for (const purseId of player.purseIds) expectOffersKept(table, player, purseId)
    } catch (error) {
      if (error instanceof Error)
        error.message += `\n\nSeed ${seed}, round ${round}: play(${seed}, ${turns}) repeats it.`
      throw error
    }
  }
}

/** One long campaign, and many short ones: these go more ways in the same time. */
const campaigns = [
  [1, 40],
  [2, 20],
  [3, 20],
  [4, 20],
  [5, 20],
  [6, 20],
  [7, 20],
] as const

test.each(campaigns)(
  'thousands of commands keep every copper, and players to what is theirs (seed %i)',
  (seed, turns) => play(seed, turns),
)

test('every kind of command has a maker and succeeds now and then, or these runs would prove nothing about it', () => {
  // The rarest need some luck: every new maker turns the dice for all.
  const untriedUnseen = () => forPlayers.filter((kind) => !triedUnseen.has(kind))
  const isEnough = () => untried().length + requests.unasked().length + untriedUnseen().length === 0
  for (let seed = 8; seed < 16; seed += 1) play(seed, 40, isEnough)
  expect(untriedUnseen()).toEqual([])
  expect(untried()).toEqual([])
  expect(requests.unasked()).toEqual([])
})
