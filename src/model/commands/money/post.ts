/*
 * Books an amount into or out of one purse, with a reason and no second purse on the other side. A
 * positive amount is received and a negative one is paid. The coins change first, then the ledger
 * line is written, and the news is told last from what has moved.
 */
import { findById } from '../../base/index-of-id.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { defineCommand } from '../define-command.ts'
import { samePayment } from '../terms.ts'
import { tellOfMoves } from '../write-news.ts'

const amount = 'Enter a valid amount in whole copper.'

/** Money that comes from or goes to somebody outside the campaign. */
export const post = defineCommand({
  kind: 'post',
  ringsCoins: true,
  schema: z.strictObject({
    purseId: id,
    copper: z
      .int(amount)
      .min(-maxCopper, amount)
      .max(maxCopper, amount)
      .refine((copper) => copper !== 0, amount),
    summary: z.string().trim().min(1, 'Write what the money was for.').max(500),
  }),
  describe: ({ copper, purseId }) => `DM ledger posting ${formatCopper(copper)} · account ${purseId}`,
  // The reason is trimmed here as in the schema, so " Fine " is compared as "Fine", the way it was
  // booked.
  alike: (table, { summary, ...paid }) => samePayment(table, { ...paid, summary: summary.trim() }),
  run(context, { purseId, copper, summary }) {
    must(findById(context.before.purses, purseId), 'This account no longer exists.')
    context.changeCoins(purseId, copper)
    context.writeLedgerLine({ purseId, summary, copper })
    tellOfMoves(context, summary)
  },
})
