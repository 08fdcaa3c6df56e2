/*
 * Trades goods and settles loans, mostly by checking the seat, purse or shop against the current
 * snapshot and then handing a command or an edit to the runners. Buying and selling reject on a
 * refusal and return the outcome for the caller to show, while undoing, removing a listing and
 * deciding a loan go through the reporting helpers and give a boolean. Loans take one of two ways:
 * as a command when this device has joined a room, otherwise through the engine here.
 */
import { toast } from '#platform/toasts.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { undoablePurchase } from '#model/rules/ledger/voided-line.ts'
import { type CommandOutcome, editOutcome } from '#rooms/command-outcome.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { loadEngine } from '../engine.ts'
import { assertDmSeat, assertOpenShop, assertOwnPurse } from '../guards.ts'
import { reportCommand, reportEdit, reportFailure, runCommand, runEdit, runOwnEdit, tellOutcome } from '../run.ts'
import { getSnapshot, publishTable } from '../snapshot.ts'
import type { CommandFields, OnceOptions } from './action-input.ts'
import { reversal } from './reversal.ts'

/** One trades in whole things: half a torch is none. */
function whole<Fields extends { quantity: number }>(fields: Fields): Fields {
  // Rounds down before the range is checked: 2.7 becomes 2, while 0.5 becomes 0 and is refused.
  // NaN stays NaN and fails the first check too.
  const quantity = Math.floor(fields.quantity)
  must(quantity >= 1, 'Choose a valid quantity of at least one.')
  must(quantity <= 100_000, 'Choose a quantity of at most 100,000.')
  return { ...fields, quantity }
}

export const tradingActions = {
  /** Both throw the refusal, and the counter shows how it went. */
  buy: async ({ commandId: id, ...fields }: CommandFields<'buy'> & OnceOptions): Promise<CommandOutcome> => {
    const line = findById(getSnapshot().table?.stock ?? [], fields.stockId)
    assertOwnPurse(fields.purseId)
    // The command names only the stock line, so its shop can be checked only when the snapshot
    // holds that line.
    if (line) assertOpenShop(line.shopId)
    return runCommand({ kind: 'buy', id, ...whole(fields) })
  },

  sell: async ({ commandId: id, ...fields }: CommandFields<'sell'> & OnceOptions): Promise<CommandOutcome> => {
    const holding = findById(getSnapshot().table?.holdings ?? [], fields.holdingId)
    assertOpenShop(fields.shopId)
    // The purse to check is the one that holds the goods, since the fields name just the holding.
    if (holding) assertOwnPurse(holding.purseId)
    return runCommand({ kind: 'sell', id, ...whole(fields) })
  },

  /** Takes a purchase back: the coins, and the goods to their shelf. `lineId` is the purchase's command id. */
  undoPurchase: async (lineId: string): Promise<boolean> => {
    // Any seat but the DM's gives false here, so a player gets the same message as for a purchase
    // that can't be undone.
    const line = getSeat().role === 'dm' && undoablePurchase(getSnapshot().table?.ledger ?? [], lineId)
    if (!line) {
      toast.error('This purchase can no longer be undone here. Correct it from its receipt in Activity.')
      return false
    }
    // The id derives from the purchase, so a second press for "p7" sends "p7:undo" again and not a
    // new command.
    return reportCommand(
      { ...reversal(line, 'Purchase undone from its result.'), id: `${lineId}:undo` },
      {
        text: 'Purchase undone. The coins and the shop stock are back.',
        fallback: 'That purchase could not be undone.',
      },
    )
  },

  addListing: async (
    listing: Pick<Listing, 'name' | 'kind' | 'copper' | 'quantity' | 'notes'>,
  ): Promise<CommandOutcome> => {
    await runEdit(({ postListing }) => postListing(listing))
    return editOutcome()
  },

  removeListing: (listingId: string): Promise<boolean> =>
    reportEdit(({ withdrawListing }) => withdrawListing(listingId), 'Listing removed.'),

  buyListing: async ({ commandId: id, ...fields }: CommandFields<'listing'> & OnceOptions): Promise<CommandOutcome> => {
    assertOwnPurse(fields.purseId)
    const outcome = await runCommand({ kind: 'listing', id, ...whole(fields) })
    tellOutcome(outcome, 'Purchase recorded.')
    return outcome
  },

  /** The request goes by its id: the same one asks once. */
  askLoan: async (id: string, purseId: string, copper: number, note: string): Promise<CommandOutcome> => {
    // In a room the outcome goes back without a toast; the other way tells of its success itself.
    if (roomLink().joined) return runCommand({ kind: 'loan', id, purseId, copper, note })
    assertOwnPurse(purseId)
    await runOwnEdit(({ requestLoan }) => requestLoan({ purseId, copper, note, requestId: id }))
    toast.success('Loan requested.')
    return { status: 'committed' }
  },

  decideLoan: async (loanId: string, status: 'approved' | 'denied'): Promise<boolean> => {
    if (roomLink().joined)
      return reportCommand({ kind: 'decision', loanId, status }, { fallback: 'Action failed. Check sync status.' })
    return reportFailure(async () => {
      assertDmSeat()
      const { decideLoan } = await loadEngine()
      const table = await decideLoan(loanId, status)
      // Published before the check, so the screen shows the decision that stands even when this
      // one is refused. If another window denied the loan first, approving it here finds "denied"
      // in the table and never reaches the success toast.
      publishTable(table)
      // Another window may have been quicker, and said the opposite.
      must(
        table.loans.some((loan) => loan.id === loanId && loan.status === status),
        'This loan has already been decided.',
      )
      toast.success(`Loan ${status}.`)
    })
  },
}
