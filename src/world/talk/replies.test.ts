/*
 * Pins the wording and order of the replies to an offer, for different verdicts of the quote and
 * different states of an attempt. Replies are flattened to plain text with `toldReply`, so a table
 * row reads like the list on screen. The fixed ends of the lists are cut off before comparing.
 */
import { describe, expect, test } from 'vitest'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { PlayerBarterQuote } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { barterReplies, openAttemptReplies, type QuoteState } from './replies.ts'
import { toldReply } from './testing/plain-words.ts'

/**
 * The numbers agree with one another: DC 12 with a bonus of -1 needs a 13. One die shows that in 8
 * of 20 cases, and at disadvantage both must, so 0.4 × 0.4 gives 160 thousandths, told as 16%.
 */
const quote: PlayerBarterQuote = {
  mode: 'auto',
  kind: 'check',
  dc: 12,
  bonus: -1,
  advantage: 'disadvantage',
  cha: 8,
  chance: 160,
  need: 13,
  repeat: 0,
  combined: false,
  band: 'close',
  position: 50,
  addCopper: 210,
  locked: null,
  unwanted: [],
  unreferenced: [],
  reasons: [],
}
/**
 * Lays the given fields over the base quote, so a row names just what sets it apart.
 */
const ready = (fields: Partial<PlayerBarterQuote> = {}): QuoteState => ({
  status: 'ready',
  quote: { ...quote, ...fields },
})

/** What can be said between opening the goods and leaving them, each with its tag; what can't has its reason. */
const between = (state: QuoteState, fields = {}) =>
  barterReplies({ npc: 'Mira', quote: state, isEmpty: false, isOfferOpen: true, coinsLeft: 500, ...fields })
    .slice(1, -1)
    .map(toldReply)

/**
 * The 210 copper of the base quote, written as 2 gp and 1 sp.
 */
const sweeten = "[Sweeten · add 2 gp, 1 sp · then no roll needed] Fine. I'll add 2 gp, 1 sp."
const toDm = '[DM decides] Let the Dungeon Master judge this deal.'

describe('what can be said about an offer', () => {
  // The row for the DM has two reasons, and the second is expected because it is the first to
  // mention the DM. Rows that accept set `addCopper` to 0, so no sweetening is offered, whereas
  // the insult keeps it.
  test.each<[string, QuoteState, string[]]>([
    [
      'that needs persuasion',
      ready(),
      [
        "[Persuasion · DC 12 · Very unlikely ~16% · Disadvantage] Come now, that's close enough to fair.",
        sweeten,
        toDm,
      ],
    ],
    [
      'that pleases',
      ready({ kind: 'accept', addCopper: 0 }),
      ["[Offer · no roll needed · Mira will accept] Here. Take it, it's a good deal.", toDm],
    ],
    [
      'that pleases, where the DM confirms',
      ready({ kind: 'accept', addCopper: 0, mode: 'confirm' }),
      ["[Offer · no roll needed · the DM confirms] Here. Take it, it's a good deal.", toDm],
    ],
    [
      'that is an insult',
      ready({ kind: 'refuse' }),
      ['[Too low · Mira will refuse · no roll] Take it or leave it.', sweeten, toDm],
    ],
    [
      'for the DM',
      ready({ kind: 'dm', addCopper: 0, reasons: ['Mira only wants 5 Salt a day.', 'Ring: so the DM values it.'] }),
      ["[DM decides · Ring: so the DM values it.] Here's my offer. Let the Dungeon Master judge it."],
    ],
    // The rules refuse it by way of the DM too.
    [
      'that must wait',
      ready({ kind: 'dm', locked: { until: 60 } }),
      ["LOCKED Mira won't consider this or a worse offer yet. Make it clearly better to try now."],
    ],
    ['that nobody could judge', { status: 'error', message: 'Gone.' }, ['LOCKED Gone.']],
    ['that is being judged', { status: 'loading' }, ['LOCKED Checking']],
  ])('%s', (_, state, replies) => expect(between(state)).toEqual(replies))

  test('nobody adds coins that they lack, or offers nothing', () => {
    // 209 is one copper short of the 210 needed. Index 1 is the sweetening, as the toggle is
    // already cut off.
    expect(between(ready(), { coinsLeft: 209 })[1]).toBe("LOCKED You don't have that much coin.")
    // Emptiness goes before a quote that is ready.
    expect(between(ready(), { isEmpty: true })).toEqual(['LOCKED Empty offer'])
  })
})

// Undefined means that the attempt does not take over the talk, so the usual replies apply.
test.each<[NpcBarterAttempt['status'], string[] | undefined]>([
  ['countered', ['[Accept counter · you add 2 gp, 1 sp] Deal.', "[Decline] That's too rich for me."]],
  ['queued', ['[Cancel offer] Forget I asked.']],
  ['confirm', undefined],
  ['accepted', undefined],
])('while an offer is %s, only its answer can be talked about', (status, replies) => {
  // The cast is enough because the function reads just these two fields.
  const attempt = { status, counterCopper: 210 } as NpcBarterAttempt
  expect(openAttemptReplies(attempt)?.slice(0, -1).map(toldReply)).toEqual(replies)
})

// Even the fresh start is sent as a decline, so the lapsed attempt gets an answer first.
test('a counter-offer that lapsed makes way for a fresh offer', () => {
  const attempt = { status: 'countered', counterCopper: 210 } as NpcBarterAttempt
  const [next] = openAttemptReplies(attempt, true) ?? []
  expect(next).toMatchObject({ tag: 'Counter-offer lapsed', act: { decision: 'decline-counter' } })
})
