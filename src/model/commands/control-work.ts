import { must } from '../base/refusal.ts'
import { customerOf } from '../rules/party/hidden-shop-mark.ts'
import type { CommandContext } from './command-context.ts'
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
