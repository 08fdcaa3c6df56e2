import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { shopScheduleSchema } from '../../records/shops/shop-schedule.ts'
import { defineCommand } from '../define-command.ts'
import { financeForEdit } from '../finance-for-edit.ts'

/** The DM sets on which campaign days a shop is open, or leaves that to hand. */
export const shopSchedule = defineCommand({
  kind: 'shop-schedule',
  batchable: true,
  schema: z.object({ shopId: id, schedule: shopScheduleSchema.nullable() }),
  describe: () => 'Change a shop’s opening days',
  run(context, { shopId, schedule }) {
    const { day } = financeForEdit(context)
    const shop = context.find('shops', shopId) ?? refuse('Shop no longer exists.')
    if (schedule) {
      shop.schedule = { ...schedule, lastRestockDay: day }
      shop.closed = !schedule.openDays.includes(day % schedule.cycleDays)
    } else delete shop.schedule
    context.writeEvent({ summary: `Shop schedule ${schedule ? 'updated' : 'disabled'}: ${shop.name}`, shopId })
  },
})
