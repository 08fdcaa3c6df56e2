import { findById } from '../base/index-of-id.ts'
import { must } from '../base/refusal.ts'
import type { z } from '../base/schema.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { asPlayersHave } from '../records/who-reads.ts'
import { redactForTable } from '../rules/items/redact-unidentified.ts'
import { customerOf } from '../rules/party/hidden-shop-mark.ts'
import type { CommandContext } from './command-context.ts'
import type { Terms } from './terms.ts'
import { writeNews } from './write-news.ts'

const controls = {
  pause: { from: ['active'], to: 'paused', told: 'was paused' },
  resume: { from: ['paused'], to: 'active', told: 'goes on' },
  cancel: { from: ['active', 'paused', 'ready'], to: 'cancelled', told: 'was cancelled' },
} as const

interface Work {
  purseId: string
  askedBy?: string | undefined
  status: string
  terms: { shopId: string }
}

interface Control {
  action: keyof typeof controls
  reason: string
  /** What the work is called. */
  title: string
  refusal: string
}

/** What becomes of work that somebody ordered and paid, once the DM steps in. Its customer hears of it: no days tell them. */
export function controlWork(context: CommandContext, work: Work, { action, reason, title, refusal }: Control) {
  const { status, terms } = work
  const { from, to, told } = controls[action]
  must(
    from.some((each) => each === status),
    refusal,
  )
  writeNews(context, customerOf(work), { shopId: terms.shopId, text: `Your order ${told}: ${title} · ${reason}` })
  return to
}

/** An order is decided on as it stands. What a player was shown lacks the truth about items that were covered since. */
export function termsOfOrder<Schema extends z.ZodType<{ id: string }>>(
  schema: Schema,
  ordersOf: (journal: CampaignTable['journal']) => readonly z.output<Schema>[],
  changed: string,
) {
  const playersOrder = asPlayersHave(schema)
  return (table: CampaignTable, { orderId, before }: { orderId: string; before: z.output<Schema> }): Terms => {
    const stored = findById(ordersOf(table.journal), orderId)
    const [now, seen] = [stored, before].map((order) => order && redactForTable(table, playersOrder(order)))
    return { [changed]: [now, seen] }
  }
}
