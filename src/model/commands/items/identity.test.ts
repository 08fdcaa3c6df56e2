/*
 * Follows an item whose true name the DM covers through gifts, sales, loot and the treasure pool,
 * and checks what each player gets to read. Commands produce whole tables, which are turned into a
 * player's view. Searching that view as JSON finds the true name in whatever field it slips
 * through, old events included. Covering and identifying both carry the cover the DM last saw, and
 * are refused when the table has another.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { awardLoot } from '../../testing/award-loot.ts'
import { campaign, dm, holding, player, purse, shop } from '../../testing/campaign.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

/**
 * Three pieces allow one to be given away and one sold while Ana keeps the last. The notes are a
 * second secret to search for.
 */
const wand = holding({ id: 'wand', name: 'Wand of Fear', notes: 'Frightens', unitCopper: 900, quantity: 3 })
const table = campaign({
  holdings: [wand],
  purses: [purse(), purse({ id: 'ben' })],
  shops: [shop({ acceptAnyCategory: true })],
})
const cover = { name: 'A stick', value: 10 }
/**
 * A null before says that the item had no cover yet, so this command works on the plain table but
 * is refused on one that is already covered.
 */
const unidentify = {
  id: 'c',
  kind: 'item-unidentify',
  holdingId: 'wand',
  before: null,
  unidentified: cover,
} satisfies CommandInput
const identify = { id: 'i', kind: 'item-identify', holdingId: 'wand', before: cover } satisfies CommandInput
/**
 * The common starting point of several tests: the wand is Ana's and already covered.
 */
const covered = applyCommand(table, dm, unidentify)
const told = ({ journal }: CampaignTable) => journal.events.map(({ summary }) => summary)

test('a covered item passes through hands and shops without its name, until the DM tells it', () => {
  const give = {
    id: 'g',
    kind: 'give',
    fromId: 'ana',
    toId: 'ben',
    copper: 0,
    holdingId: 'wand',
    quantity: 1,
  } satisfies CommandInput
  const given = applyCommand(covered, player('ana'), give)
  const sold = applyCommand(given, player('ana'), {
    id: 's',
    kind: 'sell',
    holdingId: 'wand',
    shopId: 'shop',
    quantity: 1,
  })
  for (const seat of [player('ana'), player('ben')]) {
    const view = JSON.stringify(playerView(sold, seat))
    expect(view).toContain('A stick')
    // Players mustn't even read that the item was marked unidentified, since that would tell them
    // there is more to the stick.
    expect(view).not.toMatch(/Wand of Fear|Frightens|Marked unidentified/)
  }
  const known = applyCommand(sold, dm, identify)
  expect(told(known)).toContain('Identified: A stick is Wand of Fear')
  expect(toldAnswers(playerView(known, player('ana')), ['ana'])).toMatchObject([
    { text: 'Identified: A stick is Wand of Fear' },
  ])
})

test('loot that gets its cover late, or again after a slip, is told by it from then on', () => {
  // The award announces the orb by its true name before there is any cover, so the older news has
  // to change its wording afterwards. This table hides the outer one of the same name.
  const table = awardLoot(campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] }), { name: 'Orb of Fear' })
  const holdingId = table.holdings.find(({ name }) => name === 'Orb of Fear')?.id ?? ''
  const late = applyCommand(table, dm, { ...unidentify, holdingId })
  const known = applyCommand(late, dm, { ...identify, holdingId })
  // The first table was covered once; the second was covered, identified by mistake and covered
  // again. The repeated command needs a new id.
  for (const covered of [late, applyCommand(known, dm, { ...unidentify, holdingId, id: 'v' })])
    for (const seat of [player('ana'), player('ben')]) {
      const view = JSON.stringify(playerView(covered, seat))
      expect(view).toContain('A stick')
      // The true name takes "an" and the cover brings its own "A", so swapping the name alone
      // would leave "an A stick".
      expect(view).not.toMatch(/Orb of Fear|an A stick/)
    }
})

test('whoever may claim a thing of the treasure pool hears what it is, and no more of it once that was a slip', () => {
  const fund = purse({ id: 'fund', kind: 'party' })
  // The party's fund holds the item, not one of the players, so the answer has to reach both of
  // them.
  const pooled = { ...wand, purseId: 'fund', unidentified: cover, pool: { at: 1, source: 'dm' as const } }
  const known = applyCommand({ ...table, purses: [...table.purses, fund], holdings: [pooled] }, dm, identify)
  const heard = (after: CampaignTable) => ['ana', 'ben'].map((id) => toldAnswers(playerView(after, player(id)), [id]))
  const answer = { text: 'Identified: A stick is Wand of Fear', href: '/party?section=pool' }
  expect(heard(known)).toMatchObject([[answer], [answer]])
  // Covering it again takes the answer back from both, leaving empty lists.
  expect(heard(applyCommand(known, dm, { ...unidentify, id: 'v' }))).toEqual([[], []])
})

test('who was told what their thing is still reads it when somebody else’s of that name gets its cover', () => {
  // Has the same true name as Ana's wand but its own id and owner, and no cover at first.
  const second = { ...wand, id: 'second', purseId: 'ben' }
  const known = applyCommand({ ...covered, holdings: [...covered.holdings, second] }, dm, identify)
  // Only Ben's item is covered here. If the cover went by the name, it would also rewrite the
  // answer that Ana has already been given.
  const both = applyCommand(known, dm, { ...unidentify, holdingId: 'second', id: 'v' })
  const text = 'Identified: A stick is Wand of Fear'
  expect(told(playerView(both, player('ana')))).toContain(text)
  expect(toldAnswers(playerView(both, player('ana')), ['ana'])).toMatchObject([{ text }])
})

test.each([
  ['is still unidentified', false],
  ['was sold', true],
])('an identified item shows as what it is, even if a piece of it %s', (_, isSold) => {
  const give = { id: 'g', kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'wand', quantity: 1 } as const
  const given = applyCommand(covered, dm, give)
  // The piece that was split off has an id of its own, so it is found by its new owner.
  const pieceId = given.holdings.find(({ purseId }) => purseId === 'ben')?.id ?? ''
  const sell = { id: 's', kind: 'sell', holdingId: pieceId, shopId: 'shop', quantity: 1 } as const
  // Identifying names only Ana's item. Ben's piece keeps its cover, whether he still has it or has
  // sold it.
  const known = applyCommand(isSold ? applyCommand(given, dm, sell) : given, dm, identify)
  // Of three pieces one was given away, so two are left, with the true name and notes and without
  // a cover.
  expect(playerView(known, player('ana')).holdings).toEqual([{ ...wand, quantity: 2 }])
  expect(JSON.stringify(playerView(known, player('ben')))).not.toContain('Wand of Fear')
})

test('an unchanged cover leaves no trace, and a new one keeps the ids of what merged into the item', () => {
  const merged = campaign({ holdings: [{ ...wand, unidentified: { ...cover, ids: ['old'] } }] })
  const before = { ...cover, ids: ['old'] }
  // The command sends the cover without the merged ids, and it still counts as unchanged: the
  // table comes back equal, with no new event.
  expect(applyCommand(merged, dm, { ...unidentify, before })).toEqual(merged)
  // The new cover replaces the old one whole, so the value of 10 is gone, but the ids are carried
  // over though the command doesn't send them.
  const renamed = applyCommand(merged, dm, { ...unidentify, before, unidentified: { name: 'A twig' } })
  expect(renamed.holdings[0]?.unidentified).toEqual({ name: 'A twig', ids: ['old'] })
  expect(told(renamed)).toEqual(['Unidentified item updated: Wand of Fear (players see A twig)'])
})

// Each sentence is only a part of the message. The service is recognised despite the capital and
// the spaces around the word in its notes. The row with the changed cover sends null as what was
// seen, while the item already has one.
test.each([
  ['a player asks', table, player('ana'), unidentify, 'Only the DM'],
  [
    'it is a property',
    campaign({ holdings: [{ ...wand, kind: 'property' as const }] }),
    dm,
    unidentify,
    'Only an item can be',
  ],
  ['it is a service', campaign({ holdings: [{ ...wand, notes: ' Service ' }] }), dm, unidentify, 'Only an item can be'],
  ['the cover changed', covered, dm, unidentify, 'What players are told about this item changed.'],
  ['the truth is known', table, dm, identify, 'This item is already identified.'],
  ['another cover was seen', covered, dm, { ...identify, before: { name: 'A rod' } }, 'What players are told'],
])('a cover stays as it is when %s', (_, campaignTable, actor, command, sentence) => {
  expect(() => applyCommand(campaignTable, actor, command)).toThrow(sentence)
})

test('a cover that has the true name in it is told once', () => {
  const table = awardLoot(campaign(), { name: 'Potion' })
  const holdingId = table.holdings.find(({ name }) => name === 'Potion')?.id ?? ''
  // The cover contains the true name, so replacing it a second time in the same text would give
  // "Odd Odd Potion". The article has to suit the cover as well.
  const unidentified = { ...cover, name: 'Odd Potion' }
  const { news } = applyCommand(table, dm, { ...unidentify, holdingId, unidentified }).journal
  expect(JSON.stringify(news)).toContain('an Odd Potion')
})
