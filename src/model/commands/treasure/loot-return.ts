/*
 * Takes lots and coins out of one character's purse, puts them into a party fund or its treasure
 * pool, and withdraws the character's open loot claims. `run` checks the request against `before`,
 * the table as it stood, and then changes the draft: `returnItem` for each lot, `returnCoins` for
 * the money, and after that the claims, a summary event, news and a note. `alike` rebuilds one
 * ledger line of an earlier run through the same helpers, `itemGiven` and `coinsGiven`, with the
 * same id suffixes. Wording and suffixes therefore have to stay shared between the two.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf, cutText, piecesText } from '../../base/text.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { allDistinct, copper, id, quantity } from '../../records/fields.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { usesForNewLot } from '../../rules/items/lot-uses.ts'
import { toldHolding, toldName, toldValue } from '../../rules/items/told-holding.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { partyFunds } from '../../rules/party/party-funds.ts'
import { dropLootClaims } from '../../rules/treasure/loot-pool.ts'
import {
  itemReturnBlocker,
  lootReturnFingerprint,
  returnTerms,
  returnToPartyBlocker,
} from '../../rules/treasure/loot-return.ts'
import { moveReturnedCoins } from '../../rules/treasure/move-returned-coins.ts'
import { lootClaimLabels } from '../../rules/treasure/pool-lots.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { followLot } from '../move-lot.ts'
import { samePayment } from '../terms.ts'
import { tellOwners } from '../write-news.ts'

const schema = z.strictObject({
  purseId: id,
  /** With `pool` the items wait in the fund's treasure pool. */
  to: z.strictObject({ fundId: id, pool: z.boolean() }),
  items: z.array(z.strictObject({ holdingId: id, quantity })).max(100),
  copper,
  /** Tells what the DM was shown. */
  expect: z.string().min(1).max(64),
})

type ReturnedItem = z.output<typeof schema>['items'][number]

/** Who gives back, and where to. */
interface Return {
  character: Purse
  fund: Purse
  pool: boolean
  /** Players read the fund's lines: of a character of the DM's they needn't know. */
  isNamed: boolean
}

/** Whoever has left the party hands things and coins back to it: all that was chosen, or nothing. */
export const lootReturn = defineCommand({
  kind: 'loot-return',
  onlyDm: "Only the DM can return a character's items and coins to the party.",
  ringsCoins: (command) => 'copper' in command && command.copper !== 0,
  schema,
  describe: ({ items, copper: amount, purseId }) =>
    `Return ${countOf(items.length, 'item')} and ${formatCopper(amount)} to the party · character ${purseId}`,
  // The coin line stands for the whole return whenever coins go along. Without coins, the first
  // item's line does.
  alike(table, { id: commandId, purseId, to, items: [item], copper: amount }) {
    const fund = findById(table.purses, to.fundId)
    const lot = item && findById(table.holdings, item.holdingId)
    if (!fund) return undefined
    if (amount > 0 || !lot)
      return samePayment(table, { ...coinsGiven(purseId, fund, amount), id: derivedId(commandId, coinsOut) })
    // What is returned together is told together: one line tells of all.
    const given = itemGiven({ fund, pool: to.pool }, lot, item.quantity)
    // Position 0 matches the destructured first item, because `run` numbers the lines by each
    // item's place in the list.
    return samePayment(table, { ...given, id: derivedId(commandId, itemOut(0)) })
  },
  run(context, { purseId, to, items, copper: amount }) {
    const { before, draft } = context
    const character = findById(before.purses, purseId)
    const blocker = returnToPartyBlocker(before, character)
    if (!character || blocker) refuse(blocker ?? '')
    // Looked up among the party funds and not among all purses, so the id of a character's purse
    // is refused here.
    const fund = partyFunds(before).find(({ id: fundId }) => fundId === to.fundId)
    if (!fund) refuse('Choose an existing party fund.')
    const { name } = character
    // `returnItem` measures every entry against the untouched quantity in `before`. A lot of 3
    // listed twice with 2 units would pass both times and hand over 4.
    must(allDistinct(items.map(({ holdingId }) => holdingId)), 'List each item once.')
    const claims = readLootClaims(before.journal.lootClaims).claims.filter((claim) => claim.purseId === purseId)
    // Open claims are reason enough: a return without items or coins still withdraws them.
    must(items.length > 0 || amount > 0 || claims.length > 0, 'Choose items or coins to return.')
    const total = coinsToCopper(character.coins)
    must(amount <= total, `${name} holds only ${formatCopper(total)}.`)

    // False for companions and for characters whom players can't see. The fund's lines, its news
    // and the party's note then leave the name out.
    const isNamed = isCharacterVisible(before, character) && !context.isNpc(purseId)
    const given: Return = { character, fund, pool: to.pool, isNamed }
    for (const [index, item] of items.entries()) returnItem(context, given, item, index)
    if (amount > 0) returnCoins(context, given, amount)
    for (const { holdingId, choice } of claims) {
      // Read from `before`, since a lot that was returned whole is gone from the draft by now.
      const lot = findById(before.holdings, holdingId)
      const what = `${lootClaimLabels[choice]} claim on ${lot ? toldHolding(lot).name : 'an item'}`
      context.writeEvent({ purseId, summary: `Withdrawn: ${name}'s ${what} (${name} left the party).` })
    }
    dropLootClaims(draft, { purseId })

    // Lots and units are counted apart: two lots of 3 and 1 read as 2 items, 4 in all.
    const units = items.reduce((sum, item) => sum + item.quantity, 0)
    const things = items.length > 0 && `${countOf(items.length, 'item')} (${units} in all)`
    // Parts that don't apply are `false` and get filtered out. If only claims were withdrawn,
    // nothing remains and the fallback text is used.
    const what = [things, amount > 0 && formatCopper(amount)].filter(Boolean).join(' and ') || 'no items or coins'
    const withdrawn = claims.length > 0 ? `; ${countOf(claims.length, 'open claim')} withdrawn` : ''
    // Coins go to the fund even when `pool` is set, so a return of coins alone names the fund.
    const place = items.length > 0 ? destination(given) : fund.name
    context.writeEvent({ purseId, summary: `${name} returned to the party: ${what} to ${place}${withdrawn}.` })
    tellOfReturn(context, given, items, amount)
    if (!to.pool || items.length === 0) return
    const back = items.length === 1 ? 'An item is' : countOf(items.length, 'item is', 'items are')
    const from = isNamed ? ` from ${name}` : ''
    context.writeNote({
      to: 'party',
      purseId: fund.id,
      text: `${back} back in the treasure pool${from}. Mark Need, Greed or Pass on Party → Pool.`,
    })
  },
  terms(table, { purseId, to: { fundId }, items, expect }) {
    const name = findById(table.purses, purseId)?.name
    // The sentence is what the sender reads if the terms no longer match. The fingerprint sits in
    // a function, so building the terms doesn't compute it yet.
    return {
      [`${name}'s items, coins or claims changed. Nothing moved. Review the return again.`]: [
        returnTerms(table, purseId, items),
        expect,
        { or: () => [lootReturnFingerprint(table, purseId, fundId)] },
      ],
    }
  },
})

/** The character's player may still sit at the table, and whoever looks after the fund has more to spend. */
function tellOfReturn(context: CommandContext, given: Return, items: readonly ReturnedItem[], amount: number): void {
  const { character, fund, pool, isNamed } = given
  // Names come from `before` for the same reason: the draft may have lost the lot already.
  const goods = items.flatMap(({ holdingId, quantity: units }) => {
    const lot = findById(context.before.holdings, holdingId)
    return lot ? piecesText(units, toldName(lot)) : []
  })
  const coins = amount > 0 ? [formatCopper(amount)] : []
  // Without lines there is no news, so a return that only withdraws claims is silent here.
  const tell = (purseId: string, text: string, lines: string[]) => {
    if (lines.length > 0) tellOwners(context, purseId, text, { goods: true, lines })
  }
  tell(character.id, `${character.name} returned this to the party`, [...goods, ...coins])
  // What waits in the pool is told to everybody.
  const from = isNamed ? ` from ${character.name}` : ''
  // Goods in the pool are left out. If nothing but pooled items came back, the fund gets no news
  // and the note to the party has to do.
  tell(fund.id, `${fund.name} got this back${from}`, [...(pool ? [] : goods), ...coins])
}

const destination = ({ fund, pool }: Pick<Return, 'fund' | 'pool'>) =>
  pool ? `the treasure pool (${fund.name})` : fund.name

const giver = ({ character, isNamed }: Return) => (isNamed ? `by ${character.name}` : 'to the party')

/**
 * Splits a lot: the returned units become a new lot of the fund with an id of its own, and the old
 * lot keeps the rest or goes. Two ledger lines without money record it, one for each side, and a
 * pooled lot gets an event as well.
 */
function returnItem(context: CommandContext, given: Return, { holdingId, quantity: units }: ReturnedItem, n: number) {
  const { before, draft, now, run } = context
  const { character, fund, pool, isNamed } = given
  const commandId = run.command.id
  const original = findById(before.holdings, holdingId)
  // `held` is the lot that gets changed below, while `original` keeps the values from before the
  // command for checks and texts.
  const held = context.find('holdings', holdingId)
  if (!held || original?.purseId !== character.id)
    refuse(`An item is no longer with ${character.name}. Review the return again.`)
  const blocker = itemReturnBlocker(original)
  if (blocker) refuse(blocker)
  assertItemMovable(original)
  const { name } = toldHolding(original)
  must(original.quantity >= units, `${character.name} has only ${original.quantity} × ${name}.`)
  // Derived from the command and the item's position, so the same command always arrives at the
  // same id. That is how the next line notices a repetition.
  const lotId = derivedId(commandId, `-item-${n}`)
  must(!findById(before.holdings, lotId), 'This return was already recorded.')

  const left = original.quantity - units
  const uses = usesForNewLot(original, left)
  // Being attuned or equipped belongs to the character's use of the item and doesn't travel with
  // it. The remaining fields do, including the old `uses` where `usesForNewLot` gives none.
  const { attuned: _a, equipped: _e, ...item } = original
  const returned: Holding = {
    ...item,
    id: lotId,
    purseId: fund.id,
    quantity: units,
    ...(uses && { uses }),
    ...(pool && { pool: { at: now, source: 'dm', receiptId: commandId } }),
  }
  draft.holdings.push(returned)
  followLot(context, holdingId, returned, left)
  // No lot stays behind with a quantity of 0: returning 2 of 5 leaves 3, returning all 5 removes
  // it.
  held.quantity = left
  if (left === 0) context.remove('holdings', holdingId)

  const what = `${name} × ${units}`
  const moved = { copper: 0, transactionType: 'transfer' } as const
  // `itemGiven` takes the purse from the lot it gets. With `original` that is the character; with
  // `returned` the line would land on the fund.
  context.writeLedgerLine({ ...moved, ...itemGiven(given, original, units) }, itemOut(n))
  const received = `Returned ${giver(given)}: ${what}${pool ? ' (treasure pool)' : ''}`
  const unitCopper = toldValue(original) ?? 0
  // The id is the command's, the same as the `receiptId` in the lot's pool entry and in the event
  // below. An item without a told value counts as 0.
  const loot = { id: commandId, holdingId: lotId, role: 'added', quantity: units, unitCopper } as const
  context.writeLedgerLine(
    { ...moved, purseId: fund.id, summary: cutText(received, 500), ...(pool && { loot }) },
    `-in-${n}`,
  )
  if (!pool) return
  context.writeEvent({
    purseId: fund.id,
    summary: `Put in the treasure pool${isNamed ? ` (returned by ${character.name})` : ''}: ${what}`,
    lootPool: {
      holdingId: lotId,
      name: cutText(name, 200),
      quantity: units,
      pooled: true,
      source: 'dm',
      receiptId: commandId,
    },
  })
}

const itemOut = (n: number) => `-out-${n}`

const itemGiven = (to: Pick<Return, 'fund' | 'pool'>, lot: Holding, units: number) => ({
  purseId: lot.purseId,
  summary: cutText(`Returned to the party: ${toldHolding(lot).name} × ${units} (to ${destination(to)})`, 500),
  copper: 0,
})

const coinsOut = '-coins-out'

/**
 * Negative because the coins leave this purse. Returning 250 writes -250 here and +250 on the
 * fund's line, so the two cancel out.
 */
const coinsGiven = (purseId: string, fund: Pick<Purse, 'name'>, amount: number) => ({
  purseId,
  summary: `Returned to the party: ${formatCopper(amount)} (to ${fund.name})`,
  copper: -amount,
})

function returnCoins(context: CommandContext, given: Return, amount: number) {
  // Both purses are fetched through the context, not taken from `given`, because
  // `moveReturnedCoins` is to change them. `run` has already checked that the amount is covered.
  const character = context.find('purses', given.character.id)
  const fund = context.find('purses', given.fund.id)
  if (!character || !fund) refuse('Account no longer exists.')
  moveReturnedCoins(character, fund, amount)
  const text = formatCopper(amount)
  const sent = coinsGiven(character.id, fund, amount)
  const received = { purseId: fund.id, summary: `Returned ${giver(given)}: ${text}`, copper: amount }
  context.writeLedgerLine({ ...sent, transactionType: 'transfer' }, coinsOut)
  context.writeLedgerLine({ ...received, transactionType: 'transfer' }, '-coins-in')
}
