import { must } from '#model/base/refusal.ts'

const traded = new Set(['buy', 'sell', 'listing'])

/** A purchase or sale as it is sent, of whole things: half a torch is none. */
export function withWholeQuantity<C extends { kind: string }>(command: C): C {
  if (!traded.has(command.kind) || !('quantity' in command)) return command
  const quantity = Math.floor(Number(command.quantity))
  must(quantity >= 1, 'Choose a valid quantity of at least one.')
  must(quantity <= 100_000, 'Choose a quantity of at most 100,000.')
  return { ...command, quantity }
}
