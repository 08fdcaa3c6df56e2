/*
 * Runs the reversal of ledger lines through the whole engine and checks the money, goods, stock
 * and news that result. The first group builds a table, applies a command and voids its line, or
 * expects the refusal that protects a movement which coins alone can't undo. The second group
 * voids a payment whose line may survive only in the snapshots of ended sessions, where a
 * correction may be recorded too. Unless a test says otherwise, Ana starts with 10,000 copper, and
 * the shop has 3 lanterns at 500 copper each.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { copperToCoins } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { characterSheetView } from '../../rules/characters/character-sheet-view.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { awardLoot } from '../../testing/award-loot.ts'
import { campaign, dm, holding, money, player, purse, shop, stockLine } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

/**
 * Sends the line exactly as the given table holds it, which is what the command compares its own
 * finding with. A second void in one test needs another id than "v", so that it counts as a new
 * command and not as the first one sent again.
 */
const voiding = (table: CampaignTable, lineId: string, id = 'v') =>
  ({
    id,
    kind: 'ledger-void',
    target: { kind: 'ledger', id: lineId },
    before: canonicalJson(table.ledger.find((line) => line.id === lineId)),
    reason: 'A slip',
  }) satisfies CommandInput

const torch = { name: 'Torch', quantity: 5, notes: '', weight: 1, equipped: false, unitCopper: 1 }

/**
 * The sheet sent as seen and the new one differ only in the given changes, so the resulting line
 * "c-adjustment" stems from those alone.
 */
function changedSheet(changes: Partial<CharacterSheet>): CampaignTable {
  const before = characterSheetView(purse(), [], undefined)
  return applyCommand(campaign(), dm, {
    id: 'c',
    kind: 'character',
    purseId: 'ana',
    before,
    sheet: { ...before, ...changes },
  })
}

describe('a slip', () => {
  // Two lanterns cost 1000 copper: Ana goes from 5000 to 4000, and the merchant's purse from 700
  // to 1700.
  const start = campaign({ purses: [purse({ copper: 5000 })], shops: [shop({ merchantPurse: 700 })] })
  const bought = applyCommand(start, dm, { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 2 })

  test('in a purchase brings money, goods and the merchant’s purse back, once', () => {
    expect(bought.shops[0]?.merchantPurse).toBe(1700)
    // Wearing or attuning the goods after the purchase must not count as a change that keeps them
    // from going back.
    const worn = {
      ...bought,
      holdings: bought.holdings.map((lot) => ({ ...lot, equipped: true, attuned: true as const })),
    }
    const undone = applyCommand(worn, dm, voiding(worn, 'b'))
    expect(undone.holdings).toEqual([])
    expect(undone.stock).toEqual(start.stock)
    expect(undone.shops).toEqual(start.shops)
    expect(money(undone, 'ana')).toBe(5000)
    expect(undone.ledger.find((line) => line.reversalOf)).toMatchObject({ copper: 1000, transactionType: 'void' })
    // Compares by identity: a second void under a new id must leave the very same ledger array,
    // not just an equal one.
    expect(applyCommand(undone, dm, voiding(undone, 'b', 'w')).ledger).toBe(undone.ledger)
  })

  test('in a purchase takes the goods back also once some of them were lent', () => {
    const start = campaign({ purses: [purse({ copper: 5000 }), purse({ id: 'ben', name: 'Ben' })] })
    const all = applyCommand(start, dm, { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 3 })
    const giving = { kind: 'give', copper: 0, quantity: 1 } as const
    const lent = applyCommand(all, dm, { ...giving, id: 'g', fromId: 'ana', toId: 'ben', holdingId: 'b-item' })
    // Ana holds only two of the three lanterns while Ben has one, so the purchase can't be undone
    // whole and nothing of it is.
    expect(() => applyCommand(lent, dm, voiding(lent, 'b'))).toThrow('have changed or left this account')
    // The lent lantern is found by its owner, because a gift can put it under a new lot id.
    const holdingId = lent.holdings.find(({ purseId }) => purseId === 'ben')?.id ?? ''
    const back = applyCommand(lent, dm, { ...giving, id: 'h', fromId: 'ben', toId: 'ana', holdingId })
    const undone = applyCommand(back, dm, voiding(back, 'b'))
    // Once the third lantern is back, all three return to the stock and Ana has her 1500 copper
    // again, although the goods passed through another purse.
    expect([undone.holdings, undone.stock, money(undone, 'ana')]).toEqual([[], start.stock, 5000])
  })

  // Without a receipt, the shop, the item and the number have to come from the line and its
  // summary. The name matches regardless of capitals. Two of the three lanterns go back, which
  // leaves 1 with Ana and 3 + 2 = 5 in stock, and her coins rise from 10,000 to 11,000.
  test('in an older purchase, which kept no receipt, takes back what it names', () => {
    const summary = 'Bought 2 Lantern from The Full Sack'
    const line = { id: 'o', at: 1, purseId: 'ana', shopId: 'shop', summary, copper: -1000 }
    const lanterns = holding({ id: 'h', name: 'lantern', quantity: 3, unitCopper: 500 })
    const old = campaign({ holdings: [lanterns], ledger: [line] })
    const undone = applyCommand(old, dm, voiding(old, 'o'))
    expect([undone.holdings[0]?.quantity, undone.stock[0]?.quantity, money(undone, 'ana')]).toEqual([1, 5, 11_000])
    // What the summary names must point to one matching lot that is large enough. Two equal lots
    // are ambiguous, a lot with other notes is no match, and a single lantern can't cover the two
    // that were bought.
    for (const [holdings, sentence] of [
      [[lanterns, { ...lanterns, id: 'i' }], 'This older purchase has ambiguous item or stock records.'],
      [[{ ...lanterns, notes: 'Engraved' }], 'This older purchase no longer matches'],
      [[{ ...lanterns, quantity: 1 }], 'The purchased items are no longer in this account.'],
    ] as const)
      expect(() => applyCommand(campaign({ holdings, ledger: [line] }), dm, voiding(old, 'o'))).toThrow(sentence)
  })

  test('in a payment comes back as coins', () => {
    const paid = applyCommand(start, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: -500, summary: 'Innkeeper' })
    // Whatever other notes say.
    const named = applyCommand(paid, dm, { id: 'q', kind: 'post', purseId: 'ana', copper: 1, summary: 'Ale (void:p)' })
    // 5000 − 500 + 1 + 500 = 5001: a note that merely mentions "void:p" doesn't make the payment
    // count as voided already.
    expect(money(applyCommand(named, dm, voiding(named, 'p')), 'ana')).toBe(5001)
    const undone = applyCommand(named, dm, voiding(named, 'q'))
    const all = applyCommand(undone, dm, voiding(undone, 'p', 'w'))
    expect(money(all, 'ana')).toBe(5000)
    // The two corrections in a row are told as one piece of news with a line for each, the later
    // one first, and the signs are those of the correction.
    expect(all.journal.news?.map(({ text, lines }) => lines ?? text)).toEqual([
      'Ana paid 5 gp: Innkeeper',
      'Ana got 1 cp: Ale (void:p)',
      ['Ale (void:p): −1 cp', 'Innkeeper: +5 gp'],
    ])
  })

  test('whose coins are spent stays, and says what is left of them', () => {
    const post = { kind: 'post', purseId: 'ana', summary: 'Found' } as const
    const found = applyCommand(campaign({ purses: [purse({ copper: 0 })] }), dm, { ...post, id: 'p', copper: 500 })
    const spent = applyCommand(found, dm, { ...post, id: 'q', copper: -420 })
    // Of the 500 copper found, 420 are spent. The void would have to take all 500 from the 80 that
    // are left, so it is refused instead of pushing the purse below zero.
    expect(() => applyCommand(spent, dm, voiding(spent, 'p'))).toThrow('Ana has only 8 sp of the 5 gp.')
  })

  test('is told to whoever looks after the money, and to nobody else', () => {
    const shared = campaign({ purses: [purse(), purse({ id: 'fund', kind: 'party' })] })
    const bribe = { id: 'p', kind: 'post', purseId: 'fund', copper: -500, summary: 'Bribe for the captain' } as const
    const paid = applyCommand(shared, dm, bribe)
    const undone = applyCommand(paid, dm, voiding(paid, 'p'))
    // Shows what a player with these purses is told, by way of their own view of the table, so
    // that anything the view hides is missing here as well.
    const toldTo = (...purseIds: string[]) => toldAnswers(playerView(undone, player(...purseIds)), purseIds)
    // Ana's player doesn't look after the fund and hears neither of the bribe nor of its
    // correction.
    expect(toldTo('ana')).toEqual([])
    expect(toldTo('ana', 'fund')).toMatchObject([
      { text: 'Ana paid 5 gp: Bribe for the captain' },
      { lines: ['Bribe for the captain: +5 gp'] },
    ])
  })

  // These notes begin like the summaries of gifts, sales and purchases, but the lines come from
  // plain payments. The reversal has to go by how the line was recorded, or a free text could
  // block it.
  test.each(['Gave a beggar some coins', 'Sold gems at a loss', 'Bought 2 ales from the innkeeper'])(
    'in a payment is undone whatever its note begins with: %s',
    (summary) => {
      const paid = applyCommand(start, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: -500, summary })
      expect(money(applyCommand(paid, dm, voiding(paid, 'p')), 'ana')).toBe(5000)
    },
  )

  // Returning only the coins would leave the sold rope with the shop, or the loan still marked as
  // repaid, so lines like these are refused.
  const older = { id: 'o', at: 1, purseId: 'ana', shopId: null, copper: 5 }
  test.each([
    ['an older sale', { ...older, summary: 'Sold 1 Rope to The Full Sack' }],
    ['a repaid loan', { ...older, summary: 'Finance: Boat repaid', copper: -5, transactionType: 'payment' as const }],
  ])('in %s needs more than its coins', (_, line) => {
    const table = campaign({ ledger: [line] })
    expect(() => applyCommand(table, dm, voiding(table, 'o'))).toThrow('This trade cannot be reversed safely')
  })

  // Goods that came by a sheet, a treasure or a free service can't be recovered from the line's
  // coins. The second case does change coins, but the torches that came with them would stay, so
  // it is refused too.
  test.each([
    ['a sheet’s new goods', changedSheet({ equipment: [torch] }), 'c-adjustment'],
    ['a sheet’s new goods and coins', changedSheet({ equipment: [torch], coins: copperToCoins(5) }), 'c-adjustment'],
    ['an encounter’s treasure', awardLoot(campaign(), { name: 'Rope' }), 'r-item-0'],
    [
      'a favour',
      applyCommand(campaign({ stock: [stockLine({ copper: 0, quantity: null, service: true })] }), dm, {
        id: 'b',
        kind: 'buy',
        stockId: 'lantern',
        purseId: 'ana',
        quantity: 1,
      }),
      'b',
    ],
  ])('%s can’t be taken back where nothing would come back', (_, table, lineId) =>
    expect(() => applyCommand(table, dm, voiding(table, lineId))).toThrow(
      'This trade cannot be reversed safely from the ledger. Record a compensating payment',
    ),
  )

  test('in a sheet’s coins comes back', () => {
    // The sheet sets Ana's coins from 10,000 to 5. With no goods involved, the opposite amount of
    // 9,995 restores them in full.
    const counted = changedSheet({ coins: copperToCoins(5) })
    expect(money(applyCommand(counted, dm, voiding(counted, 'c-adjustment')), 'ana')).toBe(10_000)
  })

  // Each case lacks something a full reversal needs: one of the two lanterns was sold, the
  // merchant has 999 of the 1000 copper received, or the stock entry is gone. A correction can't
  // itself be corrected, and a gift has a line in each of two purses, so reversing one would leave
  // the other as it was.
  test.each([
    [
      'goods that were partly sold',
      applyCommand(bought, dm, { id: 's', kind: 'sell', holdingId: 'b-item', shopId: 'shop', quantity: 1 }),
      'b',
      'The purchased items have changed or left this account.',
    ],
    [
      'a payment that the merchant has spent',
      { ...bought, shops: [shop({ merchantPurse: 999 })] },
      'b',
      "Mira has already spent this payment from the shop's purse.",
    ],
    [
      'a night at an inn that has no beds any more',
      {
        ...applyCommand(campaign({ stock: [stockLine({ quantity: null, service: true })] }), dm, {
          id: 'b',
          kind: 'buy',
          stockId: 'lantern',
          purseId: 'ana',
          quantity: 1,
        }),
        stock: [],
      },
      'b',
      'The original shop stock is missing or changed.',
    ],
    ['a correction', applyCommand(bought, dm, voiding(bought, 'b')), 'v-ledger', 'That receipt is already a void.'],
    [
      'a gift',
      applyCommand(campaign({ purses: [purse(), purse({ id: 'ben' })] }), dm, {
        id: 'g',
        kind: 'give',
        fromId: 'ana',
        toId: 'ben',
        copper: 5,
        holdingId: null,
        quantity: 0,
      }),
      'g',
      'This trade cannot be reversed safely from the ledger. Record a compensating payment',
    ],
  ])('%s stay as they are', (_, table, lineId, sentence) =>
    expect(() => applyCommand(table, dm, voiding(table, lineId))).toThrow(sentence),
  )

  // The role is refused even with a correct copy of the line, and the DM is refused with a copy
  // that differs from what is recorded.
  test('is the DM’s to correct, as they reviewed it', () => {
    expect(() => applyCommand(bought, player('ana'), voiding(bought, 'b'))).toThrow('Only the DM can reverse')
    expect(() => applyCommand(bought, dm, { ...voiding(bought, 'b'), before: '{}' })).toThrow('This receipt changed.')
  })
})

describe('a payment of an evening that is over', () => {
  // The payment takes Ana from 10,000 to 9,500 copper. In the tests below, 10,000 therefore means
  // it was given back, and 9,500 that it was found to be voided already.
  const empty = campaign()
  const paid = applyCommand(empty, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: -500, summary: 'Innkeeper' })
  const [line] = paid.ledger
  // Sessions are dated relative to the payment itself, so the tests don't depend on when they run.
  const now = line?.at ?? 0
  const voided = applyCommand(paid, dm, voiding(paid, 'p'))
  const session = (at: number, snapshot: string, id = 's') => ({ id, name: 'Evening', at, snapshot })
  /** A room that closes keeps its ledger with its sessions, and begins a new one. */
  const after = (...reports: CampaignReport[]) => campaign({ purses: paid.purses, journal: { reports } })
  const told = session(now, JSON.stringify(paid))
  // The reviewed line is taken from the table in which the payment was made, because the table
  // under test may have it only inside a snapshot.
  const undo = (table: CampaignTable) => money(applyCommand(table, dm, voiding(paid, 'p', 'w')), 'ana')

  test('comes back once, wherever it is written that it did', () => {
    // The payment stands in no current ledger here; it is found in the one archive, which knows of
    // no correction.
    expect(undo(after(told))).toBe(10_000)
    for (const at of [now + 9, now - 9]) {
      // Whatever the clocks of the devices said: that the payment was made later, or that the evenings ended before.
      expect(undo(after({ ...told, at }, session(now + 9, JSON.stringify(voided), 't')))).toBe(9500)
      expect(undo(after({ ...told, at }, session(now - 9, JSON.stringify(voided), 't')))).toBe(9500)
    }
  })

  // Three ways a snapshot can't be read: its JSON breaks off, it is empty with an error, or it has
  // yet to be fetched.
  test.each<[string, CampaignReport]>([
    ['cut off', session(now + 9, JSON.stringify(voided).slice(0, -9), 't')],
    ['lost', { ...session(now + 9, '', 't'), error: 'Not on this device.' }],
    ['still online', { ...session(now + 9, '', 't'), deferred: true }],
  ])('isn’t given back while a later evening is %s: it may have been already', (_, unreadable) => {
    expect(() => undo(after(told, unreadable))).toThrow('This trade cannot be reversed safely from the ledger. Record')
    // The same holds while the line still stands in the current ledger: the unreadable evening is
    // dated after the payment and might contain its correction.
    expect(() => undo({ ...paid, journal: after(unreadable).journal })).toThrow('This trade cannot be reversed safely')
    // An unreadable evening dated before the one that still shows the payment as uncorrected
    // doesn't stand in the way.
    expect(undo(after({ ...unreadable, at: now - 1 }, told))).toBe(10_000)
  })

  test('isn’t given back where an evening tells it otherwise', () => {
    // The same line id has −900 here and −500 in the current ledger. Neither is preferred, since
    // the wrong choice would return a wrong amount.
    const other = { ...paid, ledger: [{ ...line, copper: -900 }] }
    const table = { ...paid, journal: after(session(now, JSON.stringify(other))).journal }
    expect(() => undo(table)).toThrow('The current ledger and an archive disagree about this receipt.')
  })
})
