import { z } from '../../base/schema.ts'
import { copper, id, quantity } from '../../records/fields.ts'
import { defineCommand } from '../define-command.ts'

/** Whoever has left the party hands things and coins back to it: all that was chosen, or nothing. */
export const lootReturn = defineCommand({
  kind: 'loot-return',
  schema: z.strictObject({
    purseId: id,
    /** With `pool` the items wait in the fund's treasure pool. */
    to: z.strictObject({ fundId: id, pool: z.boolean() }),
    items: z.array(z.strictObject({ holdingId: id, quantity })).max(100),
    copper,
    /** Tells what the DM was shown. */
    expect: z.string().min(1).max(64),
  }),
  run(context) {
    context.assertDm()
  },
})
