/*
 * Checks the words that a barter attempt turns into. One accepted attempt serves as the base, and
 * cases override a few of its fields to reach the other outcomes. The lines are flattened to plain
 * strings first, so that whole endings can be compared at a glance. Fairness and chance are
 * checked on their own below.
 */
import { describe, expect, test } from 'vitest'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import { quoteNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { dm } from '#model/testing/campaign.ts'
import { person, serviceTown } from '#model/testing/services.ts'
import { barterAttemptLines, type ConversationLine, formatChance, formatFairness } from './lines.ts'
import { toldLine } from './testing/plain-words.ts'

/**
 * The name shown comes from the JSON in "before", not from the holding's id. The cloak below has
 * text there that can't be parsed, and so it is told as "an item".
 */
const lot = (name: string, quantity = 1) => ({ holdingId: name, quantity, before: JSON.stringify({ id: name, name }) })

/**
 * Settled by its own id and without a counter-offer, so the receipt repeats the offer: 250 copper,
 * told as 2 gp, 5 sp.
 */
const attempt: NpcBarterAttempt = {
  id: 'a',
  npcId: 'mira',
  purseId: 'ana',
  account: '',
  at: 0,
  minute: 0,
  revision: 0,
  mode: 'auto',
  reply: 'persuade',
  give: { purseId: 'ana', copper: 250, items: [lot('Ring')] },
  ask: { purseId: 'mira', copper: 0, items: [lot('Lamp', 2), { ...lot('Cloak'), before: 'torn' }] },
  quote: {
    received: 0,
    given: 0,
    ratio: 0,
    dc: 12,
    kind: 'check',
    bonus: 5,
    advantage: 'advantage',
    chance: 910,
    repeat: 1,
    combined: false,
    reasons: [],
  },
  status: 'accepted',
  settled: 'a',
  lines: [{ key: 'accept', text: 'Done.' }],
}

const told = (line: ConversationLine | undefined) => {
  if (!line) return ''
  if (line.kind === 'offer') return `${line.who}: ${line.give} for ${line.ask}`
  return line.kind === 'receipt' ? `${line.gave} / ${line.received}` : toldLine(line)
}

/**
 * The kept 5 and the bonus of 5 make 10, which misses DC 12 and so leaves room for a
 * counter-offer.
 */
const roll = { dice: [3, 5], kept: 5, total: 10, source: 'server' as const }
const counter: Partial<NpcBarterAttempt> = { counterCopper: 210, lines: [{ key: 'counter', text: 'Close.' }], roll }

// The third value is the end of the conversation, as many lines as the case cares about. With the
// counter-offer, 250 and 210 copper make 460, or 4 gp, 6 sp.
test.each<[string, Partial<NpcBarterAttempt>, string[]]>([
  ['accepted at once', {}, ['Done.', 'Ring, 2 gp, 5 sp / 2 × Lamp, an item']],
  [
    'countered',
    { ...counter, status: 'countered' },
    [
      'roll',
      'Close.',
      'Counter-offer: your coins 2 gp, 5 sp → 4 gp, 6 sp, everything else the same. Accepting needs no further roll.',
    ],
  ],
  // The coins that were added count, as another command moved them.
  ['accepted with more coins', { ...counter, settled: 'b' }, ['Ring, 4 gp, 6 sp / 2 × Lamp, an item']],
  ['waiting', { status: 'queued' }, ["Sent to the DM's queue. The answer appears here."]],
  ['to be confirmed', { status: 'confirm' }, ['Waiting for the DM to confirm this result. Nothing has moved yet.']],
  [
    'overruled',
    { status: 'declined', dmReason: 'She is in love.' },
    ['No deal. Nothing moved.', 'The DM decided: She is in love.'],
  ],
  ['taken back', { status: 'cancelled' }, ['Offer cancelled. Nothing moved.']],
  [
    'overtaken',
    { status: 'cancelled', dmReason: 'Mira no longer has a Lamp.' },
    ['Mira no longer has a Lamp. Nothing moved.'],
  ],
])('an offer that was %s ends with the right words', (_, fields, last) => {
  const lines = barterAttemptLines({ ...attempt, ...fields }, 'Ana').map(told)
  expect(lines.slice(0, 2)).toEqual([
    "Come now, that's a fair price, and you know it.",
    'Ana: Ring, 2 gp, 5 sp for 2 × Lamp, an item',
  ])
  // Counts back from the end, so a case must name at least one line: slice(-0) would return them
  // all.
  expect(lines.slice(-last.length)).toEqual(last)
})

test('while the dice fall, nothing tells what came of them', () => {
  // The attempt is already accepted and has an answer, yet neither the answer nor the receipt may
  // show before the dice lie still.
  const lines = barterAttemptLines({ ...attempt, roll }, 'Ana', true)
  expect(lines.map(({ kind }) => kind)).toEqual(['pc', 'offer', 'roll'])
  expect(lines[0]).toMatchObject({ tag: 'Persuasion · DC 12 (+1 try) · Very likely ~91% · Advantage' })
})

test('a tip is told as a gift, not as a share of nothing', () => {
  const town = serviceTown({ providers: [], people: [person('mira')] })
  const fairness = (copper: number) => {
    const sides = { give: { purseId: 'ana', copper: 3, items: [] }, ask: { purseId: 'mira', copper, items: [] } }
    return formatFairness(quoteNpcBarter(town, dm, { npcId: 'mira', purseId: 'ana', ...sides }))
  }
  // Three copper for nothing has no share to tell and is a gift; three for one is 300.0%.
  expect([0, 1].map(fairness)).toEqual(['gift', '300.0%'])
})

describe('a chance is told in words', () => {
  // The chance is in thousandths and the percentage is rounded: 949 is 94.9%, told as 95%, and 49
  // becomes 5%.
  test.each([
    [1000, 'Almost certain ~100%'],
    [949, 'Very likely ~95%'],
    [450, 'About even ~45%'],
    [49, 'Almost impossible ~5%'],
  ])('%i', (chance, words) => expect(formatChance(chance)).toBe(words))
})
