/*
 * Stores or removes the days on which a shop opens, and sets its door to match the current day.
 * One function supplies both the choice that is shown and the choice compared on saving, so the
 * two have the same shape.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import { shopScheduleSchema } from '../../records/shops/shop-schedule.ts'
import { defineCommand } from '../define-command.ts'
import { financeForEdit } from '../finance-for-edit.ts'

const schedule = shopScheduleSchema.nullable()

/** What the DM chose for a shop: when it had new stock comes with the days. */
function chosenFor({ shops }: CampaignTable, { shopId }: { shopId: string }) {
  const chosen = findById(shops, shopId)?.schedule
  // With the restock day set to zero, a later restock day alone doesn't count as a changed choice.
  return { schedule: chosen ? { ...chosen, lastRestockDay: 0 } : null }
}

/** The DM sets on which campaign days a shop is open, or leaves that to hand. */
export const shopSchedule = defineCommand({
  kind: 'shop-schedule',
  batchable: true,
  schema: z.object({ shopId: id, schedule, seenRecord: z.object({ schedule }).optional() }),
  describe: () => 'Change a shop’s opening days',
  shown: chosenFor,
  terms: (table, command) =>
    command.seenRecord && {
      'This shop’s opening days changed elsewhere. Look at them before saving.': [
        chosenFor(table, command),
        command.seenRecord,
      ],
    },
  run(context, { shopId, schedule: next }) {
    const { day } = financeForEdit(context)
    const shop = context.find('shops', shopId) ?? refuse('Shop no longer exists.')
    if (next) {
      shop.schedule = { ...next, lastRestockDay: day }
      // Days count from 0 within the cycle. On day 13 of a 7-day cycle, 13 % 7 = 6, so [6] opens
      // the shop and [1, 2, 3, 4, 5] shuts it. Removing a schedule leaves the door alone.
      shop.closed = !next.openDays.includes(day % next.cycleDays)
    } else delete shop.schedule
    context.writeEvent({ summary: `Shop schedule ${next ? 'updated' : 'disabled'}: ${shop.name}`, shopId })
  },
})
