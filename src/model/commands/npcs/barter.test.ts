/*
 * Plays bartering through whole commands: offers to an NPC, the DM's decisions, what players hear
 * and see of them, and trades between two players. tavern builds the table, offer sends Ana's
 * offer, and decide acts on the latest attempt; the die is fixed by the random function passed
 * along. Each command returns a new table and leaves the old one alone, so tables such as the
 * queued and countered ones are built once and shared by many cases.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import { validateWorld } from '../../checks/world/validate-world.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { FinanceState } from '../../records/finance/finance-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import { type NpcBarterRules, npcBarterRulesSchema } from '../../records/npcs/npc-barter-rules.ts'
import type { NpcBarterState } from '../../records/npcs/npc-barter-state.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { toldHoldingJson } from '../../rules/items/told-holding.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { barterReply, quoteNpcBarter } from '../../rules/npcs/barter/quote-npc-barter.ts'
import { buildReviewQueue, decidedOutcome } from '../../rules/review/review-queue.ts'
import { campaign, dm, holding, money, player, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const ana = player('ana')
/**
 * The market's current location in tavern is this one and Mira stands in it, which makes her
 * present for an offer.
 */
const inn = { id: 'inn', kind: 'region', parentId: null, name: 'Inn', description: '' } as const
const mira: Npc = {
  id: 'mira',
  name: 'Mira',
  description: '',
  locationId: 'inn',
  visible: true,
  barterAllowed: true,
  controllerPurseId: null,
}

/**
 * Rules are laid over mode 'auto' and the schema's defaults, goods alter the ring, and the minute
 * is that of day 0.
 */
interface Setup {
  rules?: Partial<NpcBarterRules>
  npc?: Partial<Npc>
  goods?: Partial<Holding>
  minute?: number
}

/** Ana has a ring worth 10 gp, of which Mira counts half; Mira has a lamp worth 5 gp. */
function tavern({ rules = {}, npc = {}, goods = {}, minute = 0 }: Setup = {}): CampaignTable {
  // Mira is there twice under one id, as a purse that holds coins and goods and as an NPC in the
  // world. The asking side of an offer relies on both ids being the same.
  return campaign({
    purses: [
      purse({ copper: 5000 }),
      purse({ id: 'ben', name: 'Ben', copper: 5000 }),
      purse({ id: 'mira', name: 'Mira', control: 'npc', nonParty: true, copper: 900 }),
    ],
    holdings: [
      holding({ id: 'ring', name: 'Ring', unitCopper: 1000, quantity: 2, ...goods }),
      holding({ id: 'lamp', purseId: 'mira', name: 'Lamp', unitCopper: 500, quantity: 1 }),
    ],
    journal: {
      market: { locations: [inn], currentLocationId: 'inn' },
      finance: { day: 0, minuteOfDay: minute, loans: [], rules: [], downtime: [] } as FinanceState,
      world: {
        ...emptyWorld(),
        npcs: [{ ...mira, ...npc }],
        npcBarter: { rules: npcBarterRulesSchema.parse({ mode: 'auto', ...rules }), revision: 0, attempts: [] },
      },
    },
  })
}

const lot = (table: CampaignTable, holdingId: string, quantity = 1) => {
  const found = table.holdings.find(({ id }) => id === holdingId)
  // Describes the lot as the given table shows it. With an older table this makes an offer that
  // was laid out before something changed.
  return { holdingId, quantity, before: found ? toldHoldingJson(found) : '' }
}

interface Offer {
  id?: string
  coins?: number
  rings?: number
  reply?: string
  actor?: Actor
  /**
   * Handed to every throw. Numbers up to 20 stand for themselves; 27 would count as 7, since ((27
   * - 1) % 20) + 1 = 7.
   */
  d20?: number
}

/** Ana wants the lamp for coins and rings. */
function offer(table: CampaignTable, { id = 'o1', coins = 0, rings = 0, reply, actor = ana, d20 = 10 }: Offer) {
  const give = { purseId: 'ana', copper: coins, items: rings ? [lot(table, 'ring', rings)] : [] }
  const sides = {
    npcId: 'mira',
    purseId: 'ana',
    give,
    ask: { purseId: 'mira', copper: 0, items: [lot(table, 'lamp')] },
  }
  // Unless a case sets its own, the reply is the one that the quote leads to, as a player would
  // choose it from a fresh screen.
  const command = {
    id,
    kind: 'npc-barter-offer' as const,
    ...sides,
    reply: reply ?? barterReply(quoteNpcBarter(table, actor, sides)),
  }
  // A player's check is rolled only with the source 'server'; from another source the actor would
  // have to be the DM.
  return applyCommand(table, actor, unchecked(command), { source: 'server', random: () => d20 })
}

const attempts = (table: CampaignTable) => readWorld(table.journal.world).npcBarter?.attempts ?? []
/**
 * New attempts are pushed to the end and decided ones replaced where they stand, so the last is
 * the newest.
 */
const latest = (table: CampaignTable) => attempts(table).at(-1) as NpcBarterAttempt

function decide(
  table: CampaignTable,
  fields: object,
  { kind = 'npc-barter-resolve', actor = dm as Actor, d20 = 10 } = {},
) {
  // Taking the revision from the table makes each decision an answer to the current state. It also
  // gives successive decisions different ids, d0 and then d1.
  const { id: attemptId, revision } = latest(table)
  const command = { id: `d${revision}`, kind, attemptId, revision, ...fields }
  return applyCommand(table, actor, unchecked(command), { source: 'server', random: () => d20 })
}

/**
 * Looked up by name, because the lamp may go by another id once it has changed hands.
 */
const lampOwner = (table: CampaignTable) => table.holdings.find(({ name }) => name === 'Lamp')?.purseId

// The dice are chosen around the edge of the counter margin. Against DC 10 a 7 misses by 3 and
// brings a counter-offer, while a 6 misses by 4 and is refused. Of the coins, 550 for 500 passes
// without a throw and 299 fails without one.
describe('an NPC answers an offer', () => {
  // 500 cp for the lamp is an even trade: DC 10 without a sheet's help.
  test.each<[string, Partial<NpcBarterRules>, Offer, NpcBarterAttempt['status'], string]>([
    ['that the rules accept', {}, { coins: 550 }, 'accepted', 'accept'],
    ['after a good throw', {}, { coins: 500, d20: 10 }, 'accepted', 'accept'],
    ['after a near miss', {}, { coins: 500, d20: 7 }, 'countered', 'counter'],
    ['after a bad throw', {}, { coins: 500, d20: 6 }, 'refused', 'cooldown'],
    ['that is far too low', {}, { coins: 299 }, 'refused', 'cooldown'],
    ['too low, and forgets it', { cooldownMinutes: 0 }, { coins: 299 }, 'refused', 'tooLow'],
    ['by asking the DM', {}, { coins: 500, reply: 'dm' }, 'queued', 'dm'],
    ['where the DM decides', { mode: 'dm' }, { coins: 550 }, 'queued', 'dm'],
    ['where the DM confirms', { mode: 'confirm' }, { coins: 500 }, 'confirm', 'dm'],
    ['too large for the rules', { offerCapCopper: 400 }, { coins: 550 }, 'queued', 'dm'],
  ])('%s', (_, rules, fields, status, line) => {
    const before = tavern({ rules })
    const after = offer(before, fields)
    // One answer can add several lines: a refusal says its own and then the cooldown. The key
    // therefore has to be among them, not alone. With a cooldown of 0 the second line is missing.
    expect(latest(after)).toMatchObject({
      status,
      lines: expect.arrayContaining([expect.objectContaining({ key: line })]),
    })
    const hasMoved = status === 'accepted'
    expect(lampOwner(after)).toBe(hasMoved ? 'ana' : 'mira')
    // Coins move together with the lamp or not at all: 550 accepted makes 900 into 1450.
    expect(money(after, 'mira')).toBe(hasMoved ? 900 + (fields.coins ?? 0) : 900)
  })

  // Even at half their worth two rings count 1000 against the lamp's 500. The refusal thus comes
  // from what Mira looks for, not from too small an offer.
  test.each([
    [['general'], 'accepted'],
    [['jewels'], 'refused'],
  ])('who looks for %s goods with an unsorted ring: %s', (wants, status) =>
    expect(latest(offer(tavern({ npc: { barter: { mode: 'auto', wants } } }), { rings: 2 })).status).toBe(status),
  )

  test('also whoever has no room left for it: a bad throw stays', () => {
    const before = tavern()
    const diary = { title: 'Diary', text: 'a'.repeat(12_000), visibility: 'player', purseId: 'ana', at: 1 } as const
    // 42 entries of 12,000 characters come to 504,000, which uses up what Ana may store.
    const entries = Array.from({ length: 42 }, (_, day) => ({
      ...diary,
      id: `day-${day}`,
      reportIds: [],
      authorId: 'seat',
    }))
    const full = { ...before, journal: { ...before.journal, entries } }
    // The failed throw must be kept in spite of the full share. If it were dropped, nothing would
    // stop Ana from throwing again. A request to the DM has no such reason and is refused.
    expect(latest(offer(full, { coins: 500, d20: 6 })).status).toBe('refused')
    expect(() => offer(full, { coins: 500, reply: 'dm' })).toThrow('filled your share')
  })

  test('whoever the DM barters for hears what came of it, and the DM’s answer to their own offer only once', () => {
    const newsOf = ({ journal }: CampaignTable) => journal.news?.map(({ text, lines = [] }) => [text, ...lines]) ?? []
    const bartered = offer(tavern(), { coins: 5000, actor: dm })
    expect(newsOf(bartered)).toEqual([
      ['The DM changed what Ana has', 'Barter completed with Mira', 'Lost 50 gp', 'Got a Lamp'],
    ])
    const asked = offer(tavern(), { coins: 500, reply: 'dm' })
    // Ana learns of the deal from the attempt itself, through toldAnswers. A piece of news as well
    // would tell her twice.
    expect(newsOf(decide(asked, { action: 'accept' }))).toEqual([])
  })

  test('whoever pays in gold keeps their platinum', () => {
    const { purses, ...rest } = tavern()
    // 10 gp and 4 pp are 1000 and 4000 cp, which matches the 5000 copper of Ana's purse.
    const coins = { cp: 0, sp: 0, ep: 0, gp: 10, pp: 4 }
    // Frozen, so that a command writing to the table it was given would throw.
    const rich = deepFreeze({ ...rest, purses: purses.map((each) => (each.id === 'ana' ? { ...each, coins } : each)) })
    // 550 cp are taken from the 1000 in gold, which leaves 450 as 4 gp and 5 sp.
    expect(offer(rich, { coins: 550 }).purses[0]?.coins).toEqual({ cp: 0, sp: 5, ep: 0, gp: 4, pp: 4 })
  })

  test('no lot counts twice in one deal', () => {
    const before = tavern()
    // The ring stands in the offer twice, once for one piece and once for two. Naming a holding
    // twice is what gets refused.
    const give = { purseId: 'ana', copper: 0, items: [lot(before, 'ring'), lot(before, 'ring', 2)] }
    const ask = { purseId: 'mira', copper: 0, items: [lot(before, 'lamp')] }
    const command = { id: 'o', kind: 'npc-barter-offer', npcId: 'mira', purseId: 'ana', give, ask, reply: 'offer' }
    expect(() => applyCommand(before, ana, unchecked(command), { source: 'server' })).toThrow('Duplicate offered item')
  })

  test.each<[string, Setup, Offer, string]>([
    ['of somebody else’s', {}, { coins: 500, actor: player('ben') }, "Only this character's player"],
    ['to who isn’t there', { npc: { visible: false } }, { coins: 500 }, 'This NPC is no longer here.'],
    ['of coins that aren’t there', {}, { coins: 5001 }, "Ana can't pay 50 gp, 1 cp."],
    ['whose answer changed meanwhile', {}, { coins: 500, reply: 'offer' }, 'Review the replies again.'],
    ['of goods in the pool', { goods: { pool: { at: 1, source: 'dm' } } }, { rings: 1, reply: 'dm' }, 'treasure pool'],
  ])('an offer %s is refused before any die falls', (_, setup, fields, sentence) => {
    const table = tavern(setup)
    const give = { purseId: 'ana', copper: fields.coins ?? 0, items: fields.rings ? [lot(table, 'ring')] : [] }
    const ask = { purseId: 'mira', copper: 0, items: [lot(table, 'lamp')] }
    const command = {
      id: 'o',
      kind: 'npc-barter-offer' as const,
      npcId: 'mira',
      purseId: 'ana',
      give,
      ask,
      reply: fields.reply ?? 'persuade',
    }
    // Throws another message than the expected ones, so a case also fails if its refusal comes
    // only after a die was asked for.
    const random = () => {
      throw new Error('A die fell.')
    }
    expect(() => applyCommand(table, fields.actor ?? ana, unchecked(command), { source: 'server', random })).toThrow(
      sentence,
    )
  })

  test('the day’s trades are judged together, each once', () => {
    // Raised far above the 2200 cp that the day comes to, or the caps would bring in the DM.
    const rules = { offerCapCopper: 1e6, dailyCapCopper: 1e6 }
    let table = tavern({ rules })
    for (const id of ['o1', 'o2', 'o3']) {
      table = offer(table, { id, coins: 550 })
      // Puts the lamp back with Mira under its old id, so that the next round can ask for the same
      // thing.
      const back = { ...table.holdings.find(({ name }) => name === 'Lamp'), id: 'lamp', purseId: 'mira' } as Holding
      table = { ...table, holdings: [...table.holdings.filter(({ name }) => name !== 'Lamp'), back] }
    }
    const ask = { purseId: 'mira', copper: 0, items: [lot(table, 'lamp')] }
    const give = { purseId: 'ana', copper: 550, items: [] }
    const quote = quoteNpcBarter(table, ana, { npcId: 'mira', purseId: 'ana', give, ask })
    // Three trades done and the one being quoted make 4 × 550 = 2200 against 4 × 500 = 2000. The
    // own sums hold just this offer; if they held the day's total, the earlier trades would count
    // again with each new one.
    expect(quote).toMatchObject({ received: 4 * 550, given: 4 * 500, own: { received: 550, given: 500 } })
  })
})

/**
 * Both rings for coins alone. At half their worth they count 1000 cp, so the price asked decides
 * the answer.
 */
const asking = (table: CampaignTable, copper: number) => ({
  npcId: 'mira',
  purseId: 'ana',
  give: { purseId: 'ana', copper: 0, items: [lot(table, 'ring', 2)] },
  ask: { purseId: 'mira', copper, items: [] },
})

test('an NPC promises no coins that it lacks: the DM decides, and a hasty yes names who can’t pay', () => {
  const table = tavern()
  // 900 is exactly what Mira has, and the rings are worth enough to her. One copper more is still
  // a good price but can't be paid, so it goes to the DM.
  expect(quoteNpcBarter(table, ana, asking(table, 900)).kind).toBe('accept')
  expect(quoteNpcBarter(table, ana, asking(table, 901))).toMatchObject({
    kind: 'dm',
    reasons: ["Mira can't pay 9 gp, 1 cp: the DM decides."],
  })
  // The reply 'offer' asks for a decision at once, so the trade must be able to settle and the
  // refusal names Mira. With the reply 'dm' it would have waited.
  const hasty = { id: 'o', kind: 'npc-barter-offer' as const, ...asking(table, 901), reply: 'offer' as const }
  expect(() => applyCommand(table, ana, hasty, { source: 'server' })).toThrow("Mira can't pay 9 gp, 1 cp.")
})

test('a price is haggled down to what the NPC has, by somebody without a coin', () => {
  const table = tavern()
  // Without coins Ana could not pay any extra. That shows that a counter-offer first lowers what
  // the NPC pays.
  const poor = { ...table, purses: table.purses.map((one) => (one.id === 'ana' ? purse({ copper: 0 }) : one)) }
  const command = { id: 'o', kind: 'npc-barter-offer' as const, ...asking(poor, 1000), reply: 'dm' as const }
  const queued = applyCommand(poor, ana, command, { source: 'server' })
  const counter = (counterCopper: number) => decide(queued, { action: 'counter', counterCopper })
  // 1000 - 99 = 901, one copper more than Mira has.
  expect(() => counter(99)).toThrow("Mira can't pay 9 gp, 1 cp.")
  const after = decide(counter(300), { decision: 'accept-counter' }, { kind: 'npc-barter-decide', actor: ana })
  // The 300 come off the 1000 asked and nothing is added to Ana's side. Mira pays 700, which
  // leaves her 200 of 900.
  expect([money(after, 'ana'), money(after, 'mira')]).toEqual([700, 200])
})

describe('what waits is decided', () => {
  const queued = offer(tavern({ rules: { mode: 'dm' } }), { coins: 500 })
  // In mode 'confirm' the die has fallen already when the DM looks, so the number given here
  // settles what confirming or overruling leads to.
  const rolled = (d20: number) => offer(tavern({ rules: { mode: 'confirm' } }), { coins: 500, d20 })
  // A 7 against DC 10 is a near miss, so this attempt waits for Ana and no longer for the DM.
  const countered = offer(tavern(), { coins: 500, d20: 7 })
  const reason = 'She is in love.'

  // The confirmed throws go through the same margin as at once: 12 succeeds, 8 misses by 2 and is
  // countered, 2 misses by 8 and is refused. Overruling knows only success and failure and turns
  // them round.
  test.each<[string, CampaignTable, object, NpcBarterAttempt['status']]>([
    ['by a throw that succeeds', queued, { action: 'roll' }, 'accepted'],
    [
      'by a look at far too little',
      offer(tavern({ rules: { mode: 'dm' } }), { coins: 100 }),
      { action: 'roll' },
      'refused',
    ],
    ['by accepting', queued, { action: 'accept' }, 'accepted'],
    ['by declining', queued, { action: 'decline' }, 'declined'],
    ['by asking for more', queued, { action: 'counter', counterCopper: 70 }, 'countered'],
    ['by confirming a success', rolled(12), { action: 'confirm' }, 'accepted'],
    ['by confirming a near miss', rolled(8), { action: 'confirm' }, 'countered'],
    ['by confirming a failure', rolled(2), { action: 'confirm' }, 'refused'],
    ['by overruling a success', rolled(12), { action: 'overrule', reason }, 'declined'],
    ['by overruling a failure', rolled(2), { action: 'overrule', reason }, 'accepted'],
  ])('%s', (_, table, action, status) => {
    const after = decide(table, action)
    // The offer was stored with revision 0, and one decision raises it by one.
    expect(latest(after)).toMatchObject({ status, revision: 1 })
    expect(lampOwner(after)).toBe(status === 'accepted' ? 'ana' : 'mira')
  })

  // Each case meets a different check in the DM's command: the status for confirming, the reason,
  // the amount, and the status for everything else.
  test.each<[string, CampaignTable, object, string]>([
    ['confirmed what nobody rolled', queued, { action: 'confirm' }, "isn't waiting for confirmation."],
    ['overruled without a reason', rolled(12), { action: 'overrule' }, 'Give a reason'],
    ['countered with nothing', queued, { action: 'counter' }, 'Enter the extra coins'],
    ['accepted twice', countered, { action: 'accept' }, 'no longer waiting for the DM.'],
  ])('it can’t be %s', (_, table, action, sentence) => {
    expect(() => decide(table, action)).toThrow(sentence)
  })

  // Turns decide into the character's own command; without it, decide sends the DM's.
  const answer = { kind: 'npc-barter-decide' as const, actor: ana as Actor }

  test('whoever made an offer hears once that the DM had it accepted', () => {
    const told = toldAnswers(playerView(decide(queued, { action: 'accept' }), ana), ['ana'])
    expect(told.map(({ text }) => text)).toEqual(['Mira accepted your offer'])
  })

  test('an offer is taken back by its player or the DM, but only while it waits', () => {
    for (const actor of [ana, dm])
      expect(latest(decide(queued, { decision: 'cancel' }, { ...answer, actor })).status).toBe('cancelled')
    // A counter-offer is put away by declining it, not by cancelling.
    expect(() => decide(countered, { decision: 'cancel' }, answer)).toThrow('Only an offer waiting for the DM')
  })

  test('a counter-offer costs its coins, and lapses an hour after it was made', () => {
    // The amount is read from the attempt because the rules work it out from the offer; the test
    // fixes only that it is paid on top.
    const { counterCopper = 0 } = latest(countered)
    const after = decide(countered, { decision: 'accept-counter' }, answer)
    expect(latest(after).status).toBe('accepted')
    expect(money(after, 'ana')).toBe(5000 - 500 - counterCopper)
    // Moves the clock within the same day and leaves the attempts as they are, so time is all that
    // changes.
    const late = (table: CampaignTable, minuteOfDay: number): CampaignTable => ({
      ...table,
      journal: { ...table.journal, finance: { ...table.journal.finance, minuteOfDay } as FinanceState },
    })
    const lapsed = () => decide(late(countered, 61), { decision: 'accept-counter' }, answer)
    expect(lapsed).toThrow('This counter-offer has lapsed.')
    // It can still be put away, or they could never talk about another one.
    expect(latest(decide(late(countered, 61), { decision: 'decline-counter' }, answer)).status).toBe('declined')
    // The DM answered after two hours; the character's hour begins then.
    const answered = decide(late(queued, 120), { action: 'counter', counterCopper: 70 })
    // Minute 180 is exactly 60 after the DM's answer at 120 and still counts. Together with the 61
    // above, which has lapsed, this pins the edge of the hour.
    expect(latest(decide(late(answered, 180), { decision: 'accept-counter' }, answer)).status).toBe('accepted')
  })

  // In mode 'confirm' the failed throw still waits for the DM, yet it must block a second one just
  // the same. Otherwise a player could go on throwing until the DM looks.
  test.each(['auto', 'confirm'] as const)(
    'after a failed try (%s) only a clearly better offer is heard, until the DM lets it pass',
    (mode) => {
      const failed = offer(tavern({ rules: { mode } }), { coins: 400, d20: 1 })
      // 400 for the lamp's 500 is a ratio of 0.8. At 449 it is 0.898 and still not enough better,
      // while 450 reaches 0.9 and is heard.
      expect(() => offer(failed, { id: 'o2', coins: 449 })).toThrow("won't consider this or a worse offer until")
      expect(latest(offer(failed, { id: 'o2', coins: 450 })).quote.repeat).toBe(1)
      const cleared = decide(failed, {}, { kind: 'npc-barter-clear-wait' as const })
      // Once cleared, even the same 400 is heard again, and the failed try no longer counts as a
      // repeat.
      expect(latest(offer(cleared, { id: 'o2', coins: 400 })).quote.repeat).toBe(0)
    },
  )

  // No refusal has been spoken here, but without this block the same 500 could be offered until
  // the die was kinder.
  test('a near miss isn’t thrown again while its counter-offer stands', () =>
    expect(() => offer(countered, { id: 'o2', coins: 500 })).toThrow("won't consider this or a worse offer until"))

  test('what was lost while a near miss waited ends in a refusal', () => {
    // An 8 misses DC 10 by 2, which would bring a counter-offer if the lamp were still there.
    const rolledNearly = offer(tavern({ rules: { mode: 'confirm' } }), { coins: 500, d20: 8 })
    const { holdings } = rolledNearly
    // Gone altogether or down to a quantity of 0, the lamp can't be had. Confirming must then end
    // in a refusal and not throw, or the result would stay on the DM's list.
    for (const left of [
      holdings.filter(({ id }) => id !== 'lamp'),
      holdings.map((each) => (each.id === 'lamp' ? { ...each, quantity: 0 } : each)),
    ])
      expect(latest(decide({ ...rolledNearly, holdings: left }, { action: 'confirm' })).status).toBe('refused')
  })

  test('once nothing can move, the pictures of the goods are let go', () => {
    // Large enough for the length of the stored text alone to tell whether the picture is still in
    // it.
    const image = `data:image/webp;base64,${'A'.repeat(50_000)}`
    const waiting = offer(tavern({ rules: { mode: 'dm' }, goods: { image } }), { rings: 1 })
    // While the offer waits, the picture is kept with the copy of the ring; it goes when the
    // status becomes final.
    expect(JSON.stringify(attempts(waiting)).length).toBeGreaterThan(50_000)
    for (const action of ['accept', 'decline'])
      expect(JSON.stringify(attempts(decide(waiting, { action }))).length).toBeLessThan(2000)
  })
})

test('an offer to somebody who is elsewhere by now has their name still, and can be taken back', () => {
  const asked = offer(tavern({ rules: { mode: 'dm' } }), { coins: 500 })
  const { world } = asked.journal
  // The party is in the port now while Mira's location is still the inn, so she is no longer
  // present.
  const market = { locations: [inn, { ...inn, id: 'port', name: 'Port' }], currentLocationId: 'port' }
  const away = { ...asked, journal: { ...asked.journal, world, market } }
  const { purses, journal } = playerView(away, ana)
  // The NPC is missing from what Ana sees, but the purse keeps the name that her open offer needs.
  expect([readWorld(journal.world).npcs, purses.find(({ id }) => id === 'mira')?.name]).toEqual([[], 'Mira'])
  const taken = decide(away, { decision: 'cancel' }, { kind: 'npc-barter-decide', actor: ana })
  expect(latest(taken).status).toBe('cancelled')
  // Nobody is there to talk to any more.
  const [told] = toldAnswers(playerView(decide(away, { action: 'decline' }), ana), ['ana'])
  expect(told).toMatchObject({ lines: ['5 gp for Lamp'], href: '/features/trading' })
})

test('an offer whose goods went elsewhere says so where it was made, and the DM doesn’t take it for withdrawn', () => {
  const asked = offer(tavern({ rules: { mode: 'dm' } }), { coins: 500 })
  // Taken before the lamp goes away, so that the DM's old request can be matched with what became
  // of it.
  const [request] = buildReviewQueue(asked)
  const sold = { kind: 'give', holdingId: 'lamp', quantity: 1, copper: 0, fromId: 'mira', toId: 'ben' } as const
  // The DM gives the lamp to Ben, which has nothing to do with the offer. The offer must end as a
  // consequence of it, without a command of its own.
  const after = applyCommand(asked, dm, { id: 'g', ...sold })
  const [own] = readWorld(playerView(after, ana).journal.world).npcBarter?.attempts ?? []
  expect(own).toMatchObject({ status: 'cancelled', dmReason: 'Mira no longer has a Lamp.' })
  expect(request && decidedOutcome(after, request)).toBe('cancelled')
  expect(toldAnswers(after, ['ana'])).toMatchObject([{ text: 'A barter offer ended', href: '/features/trading' }])
})

/**
 * Sets the attempts directly, past the commands, so that a table can hold what no offer here would
 * have produced.
 */
function withAttempts(table: CampaignTable, list: readonly NpcBarterAttempt[]): CampaignTable {
  const world = readWorld(table.journal.world)
  const npcBarter = { ...(world.npcBarter as NpcBarterState), attempts: [...list] }
  return { ...table, journal: { ...table.journal, world: { ...world, npcBarter } } }
}

test('players read what an NPC answered them, and nothing of its wishes or of what others offered', () => {
  const asked = offer(tavern({ npc: { barter: { mode: 'dm', wants: ['Relics'] } } }), { coins: 500 })
  // The DM's reason is there but never marked to be shown, so Ana must not read it.
  const own = { ...latest(asked), dmReason: 'A spy' }
  const table = withAttempts(asked, [own, { ...own, id: 'bens', purseId: 'ben' }])
  const seen = readWorld(playerView(table, ana).journal.world)
  // An array has to match in length here, so this also proves that Ben's attempt is left out.
  // Ana's own comes with its sums emptied and the account made private.
  expect(seen.npcBarter?.attempts).toMatchObject([
    { id: 'o1', account: 'private', quote: { received: 0, given: 0, ratio: 0 } },
  ])
  expect(Object.keys(seen.npcs[0]?.barter ?? {})).toEqual(['lines'])
  // Searches the whole world as Ana gets it, so a leak in a field that nobody thought of is found
  // as well.
  expect(JSON.stringify(seen)).not.toMatch(/Relics|A spy|bens/)
})

test('no campaign has the same offer twice', () => {
  const asked = offer(tavern(), { coins: 500 })
  expect(() => validateWorld(withAttempts(asked, [latest(asked), latest(asked)]))).toThrow(
    'Duplicate NPC barter attempt IDs.',
  )
})

test('whoever asks for the same things at the same second pays for what they get, or nothing', () => {
  // Each purchase is judged by itself, and the caps are out of reach. Otherwise earlier deals or
  // the size of one could change the answer.
  const rules = { combineTrades: false, offerCapCopper: 1e9, dailyCapCopper: 1e9 }
  // Within this test the name stands for the table and hides the region above.
  const inn = tavern({ rules })
  const torches = holding({ id: 'torch', purseId: 'mira', name: 'Torch', unitCopper: 100, quantity: 4 })
  const laid = { ...inn, holdings: [...inn.holdings, torches] }
  // One to three torches, with or without the lamp, make 6 wishes and so 36 pairs of buyers.
  const wishes = [1, 2, 3].flatMap((count) => [true, false].map((isLit) => ({ count, isLit })))
  const count = ({ holdings }: CampaignTable, purseId: string, name: string) =>
    holdings.reduce((sum, lot) => sum + (lot.purseId === purseId && lot.name === name ? lot.quantity : 0), 0)
  // Each laid it out while all of it was there; the room takes one after the other.
  for (const first of wishes)
    for (const second of wishes) {
      let table: CampaignTable = laid
      for (const [purseId, { count: pieces, isLit }] of [
        ['ana', first],
        ['ben', second],
      ] as const) {
        // Laid out from the first table on purpose: the second buyer still sees four torches after
        // the first has taken some. That alone must not refuse a purchase for which enough is
        // left.
        const items = [lot(laid, 'torch', pieces), ...(isLit ? [lot(laid, 'lamp')] : [])]
        // Twice the worth, so that Mira accepts without a throw. The dearest wish is (300 + 500) ×
        // 2 = 1600 cp, well within 5000.
        const price = (pieces * 100 + (isLit ? 500 : 0)) * 2
        const isThere = count(table, 'mira', 'Torch') >= pieces && count(table, 'mira', 'Lamp') >= Number(isLit)
        const buy = () =>
          applyCommand(
            table,
            player(purseId),
            {
              kind: 'npc-barter-offer',
              id: purseId,
              npcId: 'mira',
              purseId,
              reply: 'offer',
              give: { purseId, copper: price, items: [] },
              ask: { purseId: 'mira', copper: 0, items },
            },
            { source: 'server' },
          )
        if (isThere) table = buy()
        else expect(buy).toThrow(/^Mira no longer has /)
        // If Ana takes two torches and Ben wants three, only two are left: he gets nothing and
        // keeps his 5000. Coins without goods, or a part of the goods, would fail here.
        const got = isThere ? [5000 - price, pieces, Number(isLit)] : [5000, 0, 0]
        expect([money(table, purseId), count(table, purseId, 'Torch'), count(table, purseId, 'Lamp')]).toEqual(got)
      }
    }
})

describe('two players trade', () => {
  const ben: Actor = { ...player('ben'), id: 'ben-seat' }
  const base = tavern()
  // Adds five ropes to the tavern, one of them in use with 1 of 7 left. This is what later tells
  // the used piece from the fresh ones.
  const table = {
    ...base,
    holdings: [
      ...base.holdings,
      holding({ id: 'rope', purseId: 'ben', quantity: 5, uses: { current: 1, max: 7, whenEmpty: 'keep' } }),
    ],
  }
  const side = (purseId: string, copper = 0, ...items: ReturnType<typeof lot>[]) => ({ purseId, copper, items })
  // A revision of null opens a new trade; an answer names the revision that it answers.
  const offer = {
    id: 't1',
    kind: 'trade-offer',
    tradeId: 'trade',
    revision: null,
    actorId: 'ana',
    left: side('ana', 500),
    right: side('ben'),
    note: 'Something useful?',
  } satisfies CommandInput
  const offered = applyCommand(table, ana, offer)
  // Ben answers revision 0 by adding two ropes to his side. Fields given by a case replace these,
  // and a revision of null makes it a new trade.
  const counter = (fields: object = {}) =>
    ({
      id: 't2',
      kind: 'trade-offer',
      tradeId: 'trade',
      revision: 0,
      actorId: 'ben',
      left: side('ana', 500),
      right: side('ben', 0, lot(table, 'rope', 2)),
      note: '',
      ...fields,
    }) satisfies CommandInput
  const countered = applyCommand(offered, ben, counter())
  // Revision 1 is the trade after Ben's answer, so by default Ana accepts what he added.
  const decision = (fields: object = {}) =>
    ({
      id: 't3',
      kind: 'trade-decision',
      tradeId: 'trade',
      revision: 1,
      actorId: 'ana',
      decision: 'accepted',
      ...fields,
    }) satisfies CommandInput

  test('coins and rope change hands once', () => {
    const after = applyCommand(countered, ana, decision())
    expect([money(after, 'ana'), money(after, 'ben')]).toEqual([4500, 5500])
    // Of five ropes two go to Ana with all 7 uses. Ben keeps three, among them the one with a
    // single use left.
    const ropes = after.holdings
      .filter(({ name }) => name === 'Rope')
      .map(({ purseId, quantity, uses }) => [purseId, quantity, uses?.current])
    // The one in use stays where it was.
    expect(ropes).toEqual([
      ['ben', 3, 1],
      ['ana', 2, 7],
    ])
    expect(() => applyCommand(after, ben, decision({ id: 't4', actorId: 'ben', decision: 'cancelled' }))).toThrow(
      'already decided.',
    )
  })

  test('the DM is asked for somebody whose player isn’t there', () => {
    // The seats are the players who are there. The length of the DM's list shows whether the offer
    // waits for its recipient or for the DM.
    const asked = (...playerSeats: Actor[]) => buildReviewQueue(applyCommand(table, ana, offer, { playerSeats })).length
    expect([asked(ana, ben), asked(ana)]).toEqual([0, 1])
    // Not for what the DM offers them: that waits until they are back.
    const miras = { ...offer, actorId: 'mira', left: side('mira', 500) }
    expect(buildReviewQueue(applyCommand(table, dm, miras, { playerSeats: [ana] }))).toEqual([])
    const treasurer = { ...ana, purseIds: ['ana', 'fund'] }
    const funded = { ...table, purses: [...table.purses, purse({ id: 'fund', kind: 'party' })] }
    const shared = { ...offer, actorId: 'fund', left: side('fund', 500) }
    // Ana offers for the party's fund while Ben is away. The one asking is still a player, so the
    // DM is asked as for her own character.
    expect(buildReviewQueue(applyCommand(funded, treasurer, shared, { playerSeats: [treasurer] }))).toHaveLength(1)
  })

  test.each([
    ['the party’s fund', 'fund', 'Whoever offered this no longer acts for Fund.'],
    ['one of the world’s people', 'mira', 'Whoever offered this no longer acts for Mira.'],
    ['their own character', 'ana', ''],
  ])('what a player offers for %s stands for as long as they may', (_, purseId, refusal) => {
    const world = (controllerPurseId: string | null) => tavern({ npc: { controllerPurseId } }).journal.world
    const purses = [...table.purses, purse({ id: 'fund', name: 'Fund', kind: 'party', copper: 900 })]
    const trusted = { ...ana, purseIds: ['ana', 'fund'] }
    const gift = { ...offer, actorId: purseId, left: side(purseId, 100) }
    const journal = { ...table.journal, world: world('ana') }
    const asked = applyCommand({ ...table, purses, journal }, trusted, gift, { playerSeats: [trusted, ben] })
    const { trades } = readWorld(asked.journal.world)
    // Keeps the open trade but takes Mira out of Ana's hands. The seat passed along later has lost
    // the fund as well.
    const late = { ...asked, journal: { ...journal, world: { ...readWorld(world(null)), trades } } }
    // The seat decides for whom Ana may still act when the answer comes, not when the offer was
    // made.
    const accept = (before: CampaignTable, actor: Actor, treasurer: Actor) => () => {
      const yes = decision({ actorId: 'ben', revision: 0 })
      return money(applyCommand(before, actor, yes, { playerSeats: [treasurer, ben] }), 'ben')
    }
    // Ben gets his 100 while Ana still has her say, and also later if the DM accepts for him. Only
    // his own late acceptance depends on what she may still do.
    expect([accept(asked, ben, trusted)(), accept(late, dm, ana)()]).toEqual([5100, 5100])
    if (refusal) expect(accept(late, ben, ana)).toThrow(refusal)
    else expect(accept(late, ben, ana)()).toBe(5100)
  })

  test('each sees what the other’s goods are, not what a device makes of them', () => {
    const rope = lot(table, 'rope', 2)
    // Ben's device claims another picture for the rope but leaves the holding and the quantity
    // alone.
    const crowned = { ...rope, before: JSON.stringify({ ...JSON.parse(rope.before), image: '/art/crown.webp' }) }
    const after = applyCommand(offered, ben, counter({ right: side('ben', 0, crowned) }))
    // The stored lot is equal to the honest one, so the picture came from the table's own rope and
    // not from what was sent.
    expect(readWorld(after.journal.world).trades[0]?.right.items).toEqual([rope])
  })

  test('one that is taken back names nobody whom the DM has hidden meanwhile', () => {
    // Ben is hidden only after both have agreed on the contents, so his name is already part of
    // the trade.
    const hidden = { purseId: 'ben', inParty: false, visible: false, sheetVisible: false, locationId: null }
    const world = { ...readWorld(countered.journal.world), characterPositions: [hidden] }
    const table = { ...countered, journal: { ...countered.journal, world } }
    const after = applyCommand(table, dm, decision({ decision: 'cancelled' }))
    expect(toldAnswers(playerView(after, ana), ['ana']).map(({ text }) => text)).toEqual([
      'The barter offer between Ana and Hidden character was cancelled',
    ])
  })

  test.each<[string, CampaignTable, Actor, object, string]>([
    [
      'take things that nobody showed',
      table,
      ana,
      counter({ revision: null, actorId: 'ana' }),
      'Ask the other player to add',
    ],
    ['accept their own offer', offered, ana, decision({ revision: 0 }), 'Only the recipient can accept'],
    ['accept an older version', countered, ana, decision({ revision: 0 }), 'changed or was already decided.'],
    ['decide for somebody else', countered, ben, decision(), 'Only this participant or the DM'],
    ['answer twice', countered, ben, counter({ id: 't5', revision: 1 }), 'Wait for the other participant'],
    ['offer coins that they lack', offered, ben, counter({ right: side('ben', 5001) }), "Ben can't pay 50 gp, 1 cp."],
    [
      'offer nothing for nothing',
      offered,
      ben,
      counter({ left: side('ana'), right: side('ben') }),
      'Offer at least one item',
    ],
  ])('nobody can %s', (_, before, actor, command, sentence) => {
    expect(() => applyCommand(before, actor, unchecked(command))).toThrow(sentence)
  })

  test('two offers of the same rope both stand, as long as there is enough of it', () => {
    // Each offer names two ropes of the five. Three open offers promise six, which is allowed
    // because an offer sets nothing aside.
    const rope = { left: side('ben', 0, lot(table, 'rope', 2)), right: side('ana', 500) }
    const twice = ['a', 'b', 'c'].reduce<CampaignTable>(
      (before, tradeId) => applyCommand(before, ben, counter({ ...rope, id: tradeId, tradeId, revision: null })),
      table,
    )
    const accept = (before: CampaignTable, tradeId: string) =>
      applyCommand(before, ana, decision({ id: `${tradeId}-yes`, tradeId, revision: 0 }))
    const both = ['a', 'b'].reduce<CampaignTable>(accept, twice)
    // Two deals bring Ben 2 × 500 on top of his 5000 and take four ropes. The single one left is
    // too few for the third.
    expect(money(both, 'ben')).toBe(6000)
    expect(() => accept(both, 'c')).toThrow('Ben no longer has 2 × Rope.')
  })

  test('whoever was asked hears that the offer was taken back, and both sides that the DM did so', () => {
    const takeBack = (actor: Actor) =>
      applyCommand(offered, actor, decision({ revision: 0, decision: 'cancelled' })).journal.news?.map(
        ({ purseId, text }) => [purseId, text],
      )
    const text = 'The barter offer between Ana and Ben was cancelled'
    // Whoever takes an offer back knows it already, so only the other side gets the news. The DM
    // belongs to neither side, so both hear of it.
    expect(takeBack(ana)).toEqual([['ben', text]])
    expect(takeBack(dm)).toEqual([
      ['ana', text],
      ['ben', text],
    ])
  })

  test('an offer of what was given away meanwhile ends, and both sides hear why', () => {
    // Four of five ropes go to Mira, and the one left can't cover the two offered.
    const given = applyCommand(countered, dm, {
      id: 'g',
      kind: 'give',
      holdingId: 'rope',
      quantity: 4,
      copper: 0,
      fromId: 'ben',
      toId: 'mira',
    })
    const [trade] = readWorld(given.journal.world).trades
    // Ending by itself raises the revision too, from 1 to 2.
    expect(trade).toMatchObject({ status: 'cancelled', revision: 2 })
    expect(given.journal.news?.map(({ purseId, lines }) => [purseId, lines])).toEqual([
      ['ben', ['Ben no longer has 2 × Rope. Offered: 5 gp for 2 × Rope']],
      ['ana', ['Ben no longer has 2 × Rope. Offered: 5 gp for 2 × Rope']],
    ])
    // Ana's decision still names revision 1. She is told what is missing, not merely that
    // something changed.
    expect(() => applyCommand(given, ana, decision())).toThrow('Ben no longer has 2 × Rope.')
  })

  test('whoever speaks for one of the world’s people hears that an offer to them ended', () => {
    const lent = { ...table, journal: tavern({ npc: { controllerPurseId: 'ana' } }).journal }
    const sides = { left: side('ben', 0, lot(table, 'rope', 5)), right: side('mira', 100) }
    const asked = applyCommand(lent, ben, counter({ revision: null, ...sides }))
    const giving = { id: 'g', kind: 'give', copper: 0, quantity: 1 } as const
    // All five ropes were offered, so giving away a single one is enough to end it.
    const given = applyCommand(asked, dm, { ...giving, holdingId: 'rope', fromId: 'ben', toId: 'mira' })
    // The offer was made to Mira, but the news goes to Ana's purse, since she speaks for her.
    expect(given.journal.news?.find(({ purseId }) => purseId === 'ana')?.text).toBe('A barter offer ended')
  })

  test('an offer of what isn’t the same any more ends, and both sides hear which', () => {
    // Uses the opened rope, which changes its condition and not the number of ropes.
    const use = (before: CampaignTable, id: string) =>
      applyCommand(before, ben, { id, kind: 'item-use', holdingId: 'rope', expect: { current: 1, quantity: 5 } })
    // The one in use stays with Ben.
    expect(money(applyCommand(use(countered, 'u'), ana, decision()), 'ana')).toBe(4500)

    // Offering all five includes the one in use. Two of five could be served from the fresh ones,
    // as above, but here the change touches what was offered.
    const all = { revision: null, tradeId: 'all', left: side('ben', 0, lot(table, 'rope', 5)), right: side('ana', 500) }
    const used = use(applyCommand(table, ben, counter({ ...all, id: 'all' })), 'v')
    const why = 'Changed since it was offered: Rope.'
    const told = `${why} Offered: 5 × Rope for 5 gp`
    expect(used.journal.news?.map(({ purseId, lines }) => [purseId, lines])).toEqual([
      ['ben', [told]],
      ['ana', [told]],
    ])
    // Even after the trade has ended, an acceptance is answered with the reason and not just with
    // a stale revision.
    expect(() => applyCommand(used, ana, decision({ tradeId: 'all', revision: 0 }))).toThrow(why)
    // Nor can it be offered as it was.
    expect(() => applyCommand(used, ben, counter({ ...all, tradeId: 'late' }))).toThrow(
      /^An offered lot changed.* Changed: Rope.$/,
    )
  })
})
