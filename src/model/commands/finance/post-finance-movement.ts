import { coinsToCopper } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import { checkFinanceAmount } from '../../records/finance/finance-fields.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { settled } from '../../rules/ledger/daily-summary.ts'
import type { CommandContext } from '../command-context.ts'

export interface FinanceMovement {
  /** The ledger line's id. */
  id: string
  purseId: string
  /** Positive is received, negative is paid. */
  copper: number
  text: string
  /** The other side is a purse of the campaign too. */
  transfer?: boolean
  /** Where it was paid. */
  shopId?: string
  /** What else its line tells, such as the trade that it belongs to. */
  line?: Partial<LedgerLine>
}

/** The one way in which finances move coins, with the line that tells of it. */
export function postFinanceMovement(context: CommandContext, movement: FinanceMovement): void {
  const { id, purseId, copper, text, transfer = false, shopId = null, line } = movement
  const purse = context.find('purses', purseId)
  // A player's copy lacks whoever the player doesn't know, such as an NPC who lent something.
  if (!purse && context.options.preview) return
  must(purse, 'Finance account no longer exists.')
  if (copper === 0) return
  if (copper > 0) checkFinanceAmount(coinsToCopper(purse.coins) + copper)
  context.changeCoins(purseId, copper)
  const transactionType = transfer ? 'transfer' : 'payment'
  const summary = `${settled}${text}`
  context.writeLedgerLine({ id, purseId, summary, copper, transactionType, shopId, ...line })
}
