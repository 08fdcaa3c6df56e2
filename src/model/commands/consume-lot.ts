import type { CommandContext } from './command-context.ts'

/** Takes some of a lot for good; with the last of it, the lot is gone. */
export function consumeLot(context: CommandContext, holdingId: string, quantity: number): void {
  const holding = context.find('holdings', holdingId)
  if (!holding) return
  holding.quantity -= quantity
  if (holding.quantity <= 0) context.remove('holdings', holdingId)
}
