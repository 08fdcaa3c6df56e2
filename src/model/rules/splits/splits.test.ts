/*
 * Checks who may share in a coin split, where the leftover copper goes, and that splitting neither
 * makes nor loses money. planCoinSplit decides the shares and pay carries them out on a draft, so
 * the table from before can be compared with the finished one. An encounter's award goes through a
 * draft too, but it brings new coins into the campaign. The campaigns are built from the same few
 * purses.
 */
import { describe, expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { remainderRules } from '../../records/journal/coin-split.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, purse } from '../../testing/campaign.ts'
import { payCoinSplit } from './pay-coin-split.ts'
import { eligibleSplitRecipients, planCoinSplit, type SplitInput, type SplitPlan } from './plan-coin-split.ts'
import { splitEncounterCoins } from './split-encounter-coins.ts'

const names = ['ana', 'ben', 'cleo', 'dara', 'eli']
/**
 * The purses hold 500, 637, 774, 911 and 1048 cp. The smallest must stay above the largest random
 * amount, 494, or a round could fail for want of money.
 */
const characters = names.map((id, index) => purse({ id, name: id, copper: 500 + 137 * index }))
/**
 * The fund that sorts first stands last, so a split that simply took the first fund in the list
 * would fail the encounter test, which expects fund-a.
 */
const funds = ['fund-b', 'fund-a'].map((id) => purse({ id, name: id, kind: 'party', copper: 999 }))

const worth = (table: CampaignTable) => table.purses.reduce((sum, { coins }) => sum + coinsToCopper(coins), 0)

function pay(table: CampaignTable, plan: SplitPlan): CampaignTable {
  const draft = createDraft(table)
  payCoinSplit(draft, plan, { commandId: 'c', at: 0 })
  return finishDraft(draft)
}

test('no copper appears or vanishes, and the order of the purses decides nothing', () => {
  let state = 5
  // The fixed seed gives the same thousand rounds on every run, so a failure can be repeated. The
  // product stays below 2^53, which keeps the remainder exact. Adding or moving a call of roll
  // changes the draws after it.
  const roll = (below: number) => (state = (state * 48271) % 2147483647) % below
  for (let round = 0; round < 1000; round += 1) {
    const purses = [...characters, ...funds.slice(roll(3))]
    const recipientIds = names.slice(0, 2 + roll(4))
    const input = {
      sourceId: purses[roll(purses.length)]?.id ?? 'ana',
      copper: 5 + roll(490),
      recipientIds,
      rule: remainderRules[roll(4)] ?? 'rotate',
    }
    const chosen = input.rule === 'recipient' ? { ...input, purseId: recipientIds[roll(recipientIds.length)] } : input
    // The last one served may be somebody without a share in this round, so the rotation must cope
    // with a name outside recipientIds.
    const journal = { coinSplit: { rotation: { lastPurseId: names[roll(5)] ?? 'ana' } } }
    const table = campaign({ purses, journal })
    const plan = planCoinSplit(table, chosen, { actor: 'dm' })
    const after = pay(table, plan)

    expect(worth(after)).toBe(worth(table))
    // Equal totals alone would miss a ledger line with the wrong purse or amount, so each purse is
    // checked against its own lines. Purses are matched by place: paying must keep their order.
    for (const [index, { id, coins }] of table.purses.entries()) {
      const written = after.ledger.filter((line) => line.purseId === id).reduce((sum, line) => sum + line.copper, 0)
      expect(coinsToCopper(after.purses[index]?.coins ?? coins) - coinsToCopper(coins)).toBe(written)
    }
    const reordered = campaign({ purses: purses.toReversed(), journal })
    expect(planCoinSplit(reordered, chosen, { actor: 'dm' })).toEqual(plan)
  }
})

describe('who may take part', () => {
  const away = { locationId: null, visible: true, sheetVisible: true }
  const characterPositions = [
    { ...away, purseId: 'dara', inParty: false },
    { ...away, purseId: 'eli', inParty: true, visible: false },
  ]
  const spy = purse({ id: 'spy', name: 'spy', nonParty: true })
  const table = campaign({
    purses: [...characters, ...funds, spy],
    journal: { world: { ...emptyWorld(), characterPositions } },
  })
  // Five copper between two makes 2 each and leaves 1, so there is a leftover for the chosen fund
  // to receive.
  const plan = (fields: Partial<SplitInput>, actor: 'dm' | 'player' = 'dm') =>
    planCoinSplit(
      table,
      { sourceId: 'ana', copper: 5, recipientIds: ['ben', 'cleo'], rule: 'party-fund', ...fields },
      { actor },
    )

  test.each<[string, Partial<SplitInput>, string]>([
    ['somebody elsewhere', { recipientIds: ['ben', 'dara'] }, 'dara is not travelling with the party.'],
    ['somebody hidden', { recipientIds: ['ben', 'eli'] }, 'A recipient is not available.'],
    ['nobody', { recipientIds: ['ben', 'zoe'] }, 'A recipient is not available.'],
    ['an outsider', { recipientIds: ['ben', 'spy'] }, 'spy is not a party character.'],
    ['another fund than usual', { purseId: 'fund-b' }, 'Only the DM can send the leftover to a different party fund.'],
    ['a fund that is none', { purseId: 'ben' }, 'Only the DM can'],
  ])('a player can’t choose %s', (_, fields, sentence) => expect(() => plan(fields, 'player')).toThrow(sentence))

  test('the form offers those who can, and the DM any fund', () => {
    expect(eligibleSplitRecipients(table, 'player').map(({ id }) => id)).toEqual(['ana', 'ben', 'cleo'])
    expect(plan({ purseId: 'fund-b' }).remainderTo).toBe('fund-b')
    expect(() => plan({ purseId: 'ben' })).toThrow('Choose an existing party fund')
  })
})

// 101 cp make two shares of 50 and leave 1. The payer keeps its own share and the leftover, so its
// purse loses only ben's 50, whichever rule applies.
test.each([
  ['rotate', undefined, 'The 1 cp left over stayed here (rotation).'],
  ['recipient', 'ana', 'The 1 cp left over stayed here (chosen recipient).'],
  ['source', undefined, 'The 1 cp left over stayed here.'],
  ['party-fund', undefined, 'This campaign has no party fund, so the 1 cp left over stayed here.'],
] as const)('a payer who shares too and keeps the leftover reads why: %s', (rule, purseId, sentence) => {
  const table = campaign({ purses: characters })
  const input = { sourceId: 'ana', copper: 101, recipientIds: ['ana', 'ben'], rule, purseId }
  const after = pay(table, planCoinSplit(table, input, { actor: 'player' }))
  expect(after.ledger[0]).toMatchObject({
    copper: -50,
    summary: `Split: 2 shares of 5 sp. ana kept its own share. ${sentence}`,
  })
})

// 100 cp among three are 33 each and 1 over. Rotation passes it on from ana to ben and remembers
// ben. The party-fund rule leaves that memory at ana, and without a fund the copper falls to ana.
test.each([
  ['party-fund', funds, 'fund-a', undefined],
  ['party-fund', [], 'ana', undefined],
  ['rotate', funds, 'ben', 'ben'],
] as const)('an encounter’s coins all arrive: %s', (remainderRule, withFunds, remainderTo, lastPurseId) => {
  const journal = { coinSplit: { rotation: { lastPurseId: 'ana' } } }
  const table = campaign({ purses: [...characters, ...withFunds], journal })
  const draft = createDraft(table)
  const award = { receiptId: 'r', at: 0, encounterName: 'Ambush' }
  const { receipt } = splitEncounterCoins(table, draft, { purseIds: ['ana', 'ben', 'cleo'], remainderRule }, 100, award)
  const after = finishDraft(draft)
  expect(worth(after) - worth(table)).toBe(100)
  expect(receipt.coinRemainder).toEqual({ purseId: remainderTo, copper: 1, rule: remainderRule })
  expect(after.journal.coinSplit?.rotation?.lastPurseId).toBe(lastPurseId ?? 'ana')
})
