/*
 * Places a commission: it settles the price, takes payment, uses up the materials and records an
 * active order. The quote is worked out again from the current table, and the terms that result
 * are compared with the quote the customer saw. Payment and order share an id stem, so the ledger
 * line can be traced to its commission.
 */
import { derivedId } from '../../base/derived-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { smithDesignSchema, type SmithOrderTerms, smithOrderTermsSchema } from '../../records/smithing/smith-order.ts'
import { customerOf, hiddenCustomer } from '../../rules/party/hidden-shop-mark.ts'
import { broughtLots } from '../../rules/smithing/made-parts.ts'
import { quoteSmithCommission } from '../../rules/smithing/quote-commission.ts'
import { consumeLot } from '../consume-lot.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins, readSeen } from '../terms.ts'
import { postFinanceMovement } from '../finance/post-finance-movement.ts'
import { sameTrade } from '../money/shop-trade.ts'
import { assertCustomer, draftBlacksmith, playerLinkRefusal, writeSmithEvent } from './smithing.ts'

/** Somebody has a weapon or armor made: it is paid, and the materials are handed over, at once. */
export const smithOrder = defineCommand({
  kind: 'smith-order',
  forPlayers: true,
  playerLinkRefusal,
  ringsCoins: true,
  schema: z.strictObject({
    shopId: id,
    purseId: id,
    design: smithDesignSchema,
    /** The `before` of the quote that the customer agreed to. */
    before: z.string().max(6_000_000),
  }),
  describe: ({ design }) => `Commission ${design.name}`,
  // These are the customer's own lots that go into the design, so several like lots can serve
  // parts that name just one of them.
  takes: ({ shopId, design }, table) => broughtLots(table, shopId, design),
  alikeForPlayers: true,
  alike: (table, { id: commandId, purseId, shopId, design }) =>
    sameTrade(table, { commandId: derivedId(commandId, '-payment'), purseId }, (line) => {
      // The ledger puts a prefix before this text, as in "Finance: Commission Dawn from Mira",
      // hence includes and not startsWith. The maker's name is left out of the match.
      return line.shopId === shopId && line.summary.includes(`Commission ${design.name} from `)
    }),
  run(context, command) {
    const { id: orderId, shopId, purseId } = command
    const blacksmith = draftBlacksmith(context)
    assertCustomer(context, purseId)
    // The quote is taken from the table as it was before this command, so nothing written below
    // can affect the price.
    const terms = agreedTerms(context.before, command)
    must(!blacksmith.orders.some((order) => order.id === orderId), 'This commission has already been recorded.')
    const purse = context.find('purses', purseId) ?? refuse('Account no longer exists.')
    // Exactly enough money is accepted. The check comes before the payment and before any material
    // is touched.
    must(coinsToCopper(purse.coins) >= terms.costCopper, 'Insufficient funds for this commission.')
    postFinanceMovement(context, {
      id: derivedId(orderId, '-payment'),
      purseId,
      shopId,
      copper: -terms.costCopper,
      text: `Commission ${terms.design.name} from ${terms.makerName}`,
    })

    const forge = blacksmith.profiles.find((profile) => profile.shopId === shopId)
    // A material with a holdingId comes out of the customer's lot, and the others come out of the
    // forge's stock.
    for (const { materialKey, holdingId, quantity } of terms.materials) {
      if (holdingId) {
        consumeLot(context, holdingId, quantity)
        continue
      }
      const stocked = forge?.materials.find((material) => material.materialKey === materialKey)
      // A null quantity means the forge keeps no count of this material, so there is nothing to
      // subtract.
      if (stocked && stocked.quantity !== null) stocked.quantity -= quantity
    }
    const { day, minuteOfDay = 0 } = parseFinance(context.before.journal.finance)
    // The same customer fields go into the order and into customerOf for the event, so both name
    // the same party.
    const customer = { purseId, ...hiddenCustomer(context.before, context.actor, { shopId, purseId }) }
    blacksmith.orders.push({
      id: orderId,
      ...customer,
      terms,
      orderedDay: day,
      orderedMinute: minuteOfDay,
      progressDays: 0,
      status: 'active',
      message: 'Paid and materials committed. Waiting for DM-approved downtime.',
    })
    writeSmithEvent(context, 'order', { purseId: customerOf(customer) })
    return terms
  },
  // The price is compared along with what asOrdered picks out. A change in anything else, such as
  // the forge's remaining stock, doesn't turn the order away.
  terms(_, { before }, now) {
    const seen = readSeen(before, 'terms', smithOrderTermsSchema)
    return {
      'The commission quote changed. Review the new price, materials and work days before ordering.': inCoins(
        now.costCopper,
        seen?.costCopper,
        asOrdered(now),
        seen && asOrdered(seen),
      ),
    }
  },
})

/** What the customer gets, when, and what it is made of. */
const asOrdered = ({ valueCopper, workDays, materials }: SmithOrderTerms) => [
  valueCopper,
  workDays,
  materials.map(({ materialKey, holdingId, quantity }) => [materialKey, holdingId, quantity]),
]

type Agreed = Pick<z.output<typeof smithOrder.schema>, 'shopId' | 'purseId' | 'design' | 'before'>

/** What it costs now. Whoever was shown a price that older versions rounded up pays that. */
function agreedTerms(table: CampaignTable, { shopId, purseId, design, before }: Agreed): SmithOrderTerms {
  // If the quote can't be read, this is undefined and matches neither price below, so the current
  // terms are returned and the terms check deals with the difference.
  const seen = readSeen(before, 'terms', smithOrderTermsSchema)?.costCopper
  const { terms } = quoteSmithCommission(table, shopId, purseId, design)
  if (terms.costCopper === seen) return terms
  // Floating point makes 300 * 0.07 slightly more than 21, which the older rounding raised to 22.
  // The older terms are used just when their total equals the one the customer saw, so everybody
  // else gets the current price.
  const { terms: older } = quoteSmithCommission(table, shopId, purseId, design, { legacyRounding: true })
  return older.costCopper === seen ? older : terms
}
