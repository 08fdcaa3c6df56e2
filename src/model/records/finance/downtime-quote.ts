import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, day, id } from '../fields.ts'
import { propertyOperationsQuoteSchema } from '../estates/property-operations-quote.ts'
import { journeyQuoteSchema } from '../party/journey-quote.ts'
import { servicesStateSchema } from '../places/services-state.ts'
import { blacksmithStateSchema } from '../smithing/blacksmith-state.ts'
import { seasonQuoteSchema } from '../trade/trade-season.ts'
import { downtimeWindowSchema } from './downtime-activities.ts'
import { financeLoanSchema } from './finance-loan.ts'
import { financeRuleSchema } from './finance-rule.ts'

const units = z.int().min(0).max(1_000_000_000_000)

/** A shop's opening and restocking over the days. */
const shopRestockQuoteSchema = z.object({
  shopId: id,
  /** Tells the shop's state that it was worked out on. */
  before: z.string(),
  closed: z.boolean(),
  lastRestockDay: day,
  stock: z.array(z.object({ id, before: units, after: units })),
  purse: z.object({ before: copper, after: copper }).optional(),
})

export type ShopRestockQuote = z.infer<typeof shopRestockQuoteSchema>

/** What the days make of one loan or recurring agreement. */
const downtimeQuoteLineSchema = z.object({
  id,
  name: z.string(),
  purseId: id,
  kind: z.enum(['income', 'expense', 'loan']),
  periods: z.int().min(0),
  interest: copper,
  due: copper,
  paid: copper,
  unpaid: copper,
  balance: copper,
  /** Why it stands still in the end, such as a tenant who doesn't pay where others aren't paid. */
  held: dmOnly(z.string().optional()),
})

export type DowntimeQuoteLine = z.infer<typeof downtimeQuoteLineSchema>

const downtimeBalanceSchema = z.object({ purseId: id, before: copper, after: copper })

export type DowntimeBalance = z.infer<typeof downtimeBalanceSchema>

/** Work that went on over the days: the whole section as it stands afterwards, and what to tell whom. */
function workResult<S extends z.ZodType>(state: S) {
  return z.strictObject({
    before: z.string(),
    state,
    notices: z.array(z.object({ orderId: id, purseId: id, summary: z.string().max(1000) })),
  })
}

/** What settling a number of days would do. */
export const downtimeQuoteSchema = z.object({
  journey: journeyQuoteSchema.optional(),
  /** Other groups' journeys on the same days. */
  journeys: z.array(journeyQuoteSchema).max(5).optional(),
  /** The hours that everybody gets for activities of their own, and the settings that they were worked out by. */
  downtimeActivities: z.object({ before: z.string(), window: downtimeWindowSchema }).optional(),
  blacksmith: workResult(blacksmithStateSchema).optional(),
  services: workResult(servicesStateSchema).optional(),
  tradeSeason: seasonQuoteSchema.optional(),
  propertyOperations: propertyOperationsQuoteSchema.optional(),
  market: z.array(shopRestockQuoteSchema).optional(),
  loans: z.array(financeLoanSchema),
  rules: z.array(financeRuleSchema),
  lines: z.array(downtimeQuoteLineSchema),
  balances: z.array(downtimeBalanceSchema),
})

export type DowntimeQuote = z.infer<typeof downtimeQuoteSchema>
