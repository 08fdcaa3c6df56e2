/*
 * Tests how coins are split among characters, directly and out of a sale. Most cases vary one
 * valid command, so that a single changed field accounts for the refusal. They follow the money to
 * the last copper, and also what is told: who reads of a split, who takes the leftover and what a
 * player may learn of the DM's characters.
 */
import { expect, test } from 'vitest'
import { maxCopper } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { planCoinSplit } from '../../rules/splits/plan-coin-split.ts'
import { campaign, dm, holding, money, player, position, purse, shop } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { playerView } from '../../view/player-view.ts'

const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 100 })
const ben = purse({ id: 'ben', name: 'Ben', copper: 0 })
const mira = purse({ id: 'mira', name: 'Mira', control: 'npc', copper: 0 })
const party = [purse(), ben, fund]

/**
 * 100 copper among three makes 33 each and leaves 1, which the rule keeps in the fund. The
 * expected outcome has to match this, or the command is refused.
 */
const split = {
  id: 'c',
  kind: 'coin-split',
  sourceId: 'fund',
  copper: 100,
  recipientIds: ['ana', 'ben', 'mira'],
  remainder: { rule: 'party-fund' },
  expect: { share: 33, remainderTo: 'fund' },
} satisfies CommandInput
const table = campaign({ purses: [...party, mira] })

test('a split pays everybody the same and keeps the rest in the fund', () => {
  const after = applyCommand(table, dm, split)
  // Ana starts with 10,000 copper and the other two with none. The fund gives away 99 of its 100.
  expect(['ana', 'ben', 'mira', 'fund'].map((id) => money(after, id))).toEqual([10_033, 33, 33, 1])
  // Mira is an NPC among the recipients, and both the event and the note are for the DM alone.
  expect(after.journal.events).toMatchObject([{ dmOnly: true, summary: 'Coin split from Party fund: 1 gp among 3' }])
  expect(after.notes).toMatchObject([
    {
      to: 'dm',
      purseId: 'mira',
      text: 'Split 1 gp from Party fund: 3 sp, 3 cp each to Ana, Ben and Mira. The 1 cp left over stayed in Party fund (party fund).',
    },
  ])
})

test('the leftover goes round, and whose turn it is is remembered', () => {
  const turns: (string | undefined)[] = []
  // Ben stands before Ana here and among the recipients, yet the first turn is Ana's: the order of
  // these lists doesn't decide it.
  let current = campaign({ purses: [{ ...fund, coins: { ...fund.coins, gp: 9 } }, ben, purse()] })
  for (const remainderTo of ['ana', 'ben', 'ana']) {
    // 3 copper between two leave 1 over each time. A round that expected the wrong receiver would
    // be refused, so the three rounds passing already proves the turns.
    const round = {
      ...split,
      id: `c${turns.length}`,
      copper: 3,
      recipientIds: ['ben', 'ana'],
      remainder: { rule: 'rotate' },
      expect: { share: 1, remainderTo },
    }
    // Each round builds on the table of the last one, as the turn is remembered in its journal.
    current = applyCommand(current, dm, unchecked(round))
    turns.push(current.journal.coinSplit?.rotation?.lastPurseId)
  }
  expect(turns).toEqual(['ana', 'ben', 'ana'])
})

// The fields are laid over the valid split. With 2 copper among three the share comes to 0, while
// the expected share stays at 1, the least that the schema for it takes.
test.each([
  ['another outcome than shown', { expect: { share: 33, remainderTo: 'ana' } }, 'The split changed'],
  [
    'too little',
    { copper: 2, expect: { share: 1, remainderTo: null } },
    'Too little to split: each share would be 0 cp.',
  ],
  ['a fund as recipient', { recipientIds: ['fund', 'ana'] }, 'Party fund is a party fund'],
  ['two shares for one', { recipientIds: ['ana', 'ana'] }, 'Each recipient can be ticked once.'],
  ['with nobody else', { sourceId: 'ana', recipientIds: ['ana'] }, 'Tick at least one other character'],
  ['leaving the rest to others', { remainder: { rule: 'recipient', purseId: 'fund' } }, 'Choose who gets the leftover'],
  [
    'what a full purse can’t take',
    { recipientIds: ['ben', 'rich'], expect: { share: 50, remainderTo: null } },
    'exceeds the supported coin balance',
  ],
])('%s is refused', (_, fields, sentence) => {
  // This purse is already at the limit, so its share of 50 can't be added.
  const rich = purse({ id: 'rich', copper: maxCopper })
  const withRich = campaign({ purses: [...party, mira, rich] })
  expect(() => applyCommand(withRich, dm, unchecked({ ...split, ...fields }))).toThrow(sentence)
})

test('the DM can keep a rule for the leftover', () => {
  const kept = applyCommand(table, dm, {
    ...split,
    makeDefault: true,
    remainder: { rule: 'party-fund', purseId: 'fund' },
  })
  expect(kept.journal.coinSplit).toEqual({ remainderRule: 'party-fund', partyFundId: 'fund' })
  // Mira is left out, so that the refusal is about keeping the rule and not about including an
  // NPC.
  const byPlayer = { ...split, makeDefault: true, recipientIds: ['ana', 'ben'] }
  expect(() => applyCommand(table, player('fund'), byPlayer)).toThrow('Only the DM can perform this action.')
})

test('a player can’t share with the DM’s characters, nor find out about them', () => {
  // Where players may see the companions' funds, they are told that an NPC is for the DM to
  // include. Otherwise Mira is merely not available, which gives nothing away.
  const world = { ...emptyWorld(), companionFundsVisible: true }
  const known = campaign({ purses: [...party, mira], journal: { world } })
  const ana = player('ana', 'fund')
  expect(() => applyCommand(known, ana, split)).toThrow('Only the DM can include NPCs in a split.')
  expect(() => applyCommand(table, ana, split)).toThrow('A recipient is not available.')
})

test('whoever is away reads where the leftover really goes', () => {
  // Ana is away from the party, and her copy of the campaign lacks its fund.
  const world = { ...emptyWorld(), characterPositions: [position({ inParty: false })] }
  const ana = player('ana')
  const copy = playerView(campaign({ purses: [...party, purse({ id: 'cleo' })], journal: { world } }), ana, {
    directory: true,
  })
  expect(copy.purses.some(({ id }) => id === 'fund')).toBe(false)
  // Her device looks at its copy once more.
  const shown = playerView(copy, ana, { directory: true, tabletopProjected: true })
  const shares = { sourceId: 'ana', copper: 101, recipientIds: ['ben', 'cleo'], rule: 'party-fund' } as const
  // 101 copper between two leave 1 over. The plan made from her copy still has to name the fund,
  // though the copy doesn't list it, and even after the copy was projected a second time.
  expect(planCoinSplit(shown, shares, { actor: 'player', projected: true }).remainderTo).toBe('fund')
})

test('selling and sharing the proceeds is one action', () => {
  // Half of 101 is rounded to 51 for each gem before it is multiplied, so three bring 153. That
  // makes 76 each and 1 left over.
  const lots = [holding({ id: 'gem', name: 'Gem', purseId: 'fund', quantity: 3, unitCopper: 101, category: 'general' })]
  const sale = {
    id: 'c',
    kind: 'sale-split',
    fundId: 'fund',
    shopId: 'shop',
    lots: [{ holdingId: 'gem', quantity: 3 }],
    recipientIds: ['ana', 'ben'],
    remainder: { rule: 'party-fund' },
    expect: { proceeds: 153, share: 76, remainderTo: 'fund' },
  } satisfies CommandInput
  const shops = [
    shop({ merchantPurse: 200 }),
    shop({ id: 'shut', closed: true }),
    shop({ id: 'den', blackMarket: true }),
  ]
  // Four lots in the same fund that can't be sold, each for its own reason. The sale has to leave
  // them as they are, and the refusals below try them one by one.
  const kept = [
    holding({ id: 'pooled', purseId: 'fund', name: 'Orb', pool: { at: 1, source: 'dm' } }),
    holding({ id: 'ruby', purseId: 'fund', category: 'jewels' }),
    holding({ id: 'stored', purseId: 'fund', custody: { kind: 'property' as const, propertyId: 'p' } }),
    holding({ id: 'worn', purseId: 'fund', category: 'general', equipped: true }),
  ]
  const start = campaign({ purses: party, holdings: [...lots, ...kept], shops })
  const after = applyCommand(start, player('fund', 'ana'), sale)
  expect(['ana', 'ben', 'fund'].map((id) => money(after, id))).toEqual([10_076, 76, 101])
  expect(after.holdings).toEqual(kept)
  // The merchant had 200 and paid 153.
  expect(after.shops.find(({ id }) => id === 'shop')?.merchantPurse).toBe(47)
  expect(after.notes[0]?.text).toBe(
    'Party fund sold 3 items for 1 gp, 5 sp, 3 cp and split it: 7 sp, 6 cp each to Ana and Ben. The 1 cp left over stayed in Party fund (party fund).',
  )
  const [gem] = sale.lots
  // The black-market shop and the one that doesn't exist give the same answer, so a player can't
  // tell them apart.
  for (const [fields, sentence] of [
    [{ expect: { ...sale.expect, proceeds: 154 } }, 'The sale or split changed'],
    [{ shopId: 'shut' }, 'This shop is closed.'],
    [{ shopId: 'den' }, 'This shop is not available'],
    [{ shopId: 'nowhere' }, 'This shop is not available'],
    [{ lots: [{ holdingId: 'pooled', quantity: 1 }] }, 'Orb: This item is in the treasure pool.'],
    [{ lots: [{ holdingId: 'ruby', quantity: 1 }] }, 'This merchant does not buy that item category.'],
    [{ lots: [{ holdingId: 'stored', quantity: 1 }] }, 'Retrieve this item from its property first.'],
    [{ lots: [{ holdingId: 'worn', quantity: 1 }] }, 'Unequip this item before selling it.'],
    [{ lots: [gem, gem] }, 'Each item can be chosen once per sale.'],
    [{ lots: [{ ...gem, quantity: 4 }] }, 'Only 3 × Gem are in Party fund.'],
  ] as const)
    expect(() => applyCommand(start, player('fund', 'ana'), unchecked({ ...sale, ...fields }))).toThrow(sentence)
})
