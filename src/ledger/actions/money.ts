import { dismissToastsToPress, toast } from '#platform/toasts.ts'
import type { Coins } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { isStanding } from '#model/rules/ledger/voided-line.ts'
import { randomId } from '#contract/cryptography.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { appearsOnce } from '../appears-once.ts'
import { assertDmSeat, assertDmTurn, assertOwnPurse } from '../guards.ts'
import { commandFault, reportCommand, reportFailure, runCommand, savedAsPending, tellOutcome } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import type { CommandFields, OnceOptions } from './action-input.ts'
import { reversal } from './reversal.ts'

export const moneyActions = {
  /** Reverses a recorded movement: the way back from a slip. */
  voidLine: (line: LedgerLine): Promise<boolean> =>
    reportFailure(async () => {
      assertDmSeat()
      const outcome = await runCommand(reversal(line, 'DM ledger correction.'))
      // What was taken back on an evening that has ended since stays so, and nothing joins the ledger.
      const isNew = outcome.status === 'pending' || !isStanding(getSnapshot().table?.ledger ?? [], line)
      const text = isNew ? 'That line was voided.' : 'That line was voided before. Nothing was changed.'
      tellOutcome(outcome, text)
    }, 'That line could not be reversed.'),

  /** The same for a line that a list only tells of, or that was just recorded. */
  undoLine: async (id: string): Promise<void> => {
    const line = getSnapshot().table?.ledger.find((candidate) => candidate.id === id)
    if (line) await moneyActions.voidLine(line)
    else toast.error('That ledger line is no longer available.')
  },

  /** Pays from a purse (a negative amount) or into it. */
  post: (purseId: string, copper: number, summary: string, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const id = commandId ?? randomId()
    const command = { kind: 'post', id, purseId, copper, summary: summary.trim() } as const
    const name = getSnapshot().table?.purses.find((purse) => purse.id === purseId)?.name ?? 'The purse'
    return reportCommand(command, {
      guard: assertDmTurn,
      text: `${name} ${copper < 0 ? 'paid' : 'received'} ${formatCopper(Math.abs(copper))}.`,
      undo: () => void moneyActions.undoLine(id),
    })
  },

  /** `before` are the coins that the user saw: money that came in meanwhile is never lost. */
  setPurseCoins: (purseId: string, before: Coins, coins: Coins, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const command = { kind: 'set-coins', id: commandId, purseId, before, coins } as const
    return reportCommand(command, { guard: assertDmTurn, text: 'Coin updated.' })
  },

  makeChange: (purseId: string, before: Coins, after: Coins, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const command = { kind: 'coin-exchange', id: commandId, purseId, before, after } as const
    return reportCommand(command, { text: 'Change made.', fallback: 'The coins could not be exchanged.' })
  },

  give: (fields: CommandFields<'give'>, { commandId = randomId() }: OnceOptions = {}): Promise<boolean> =>
    reportFailure(async () => {
      assertOwnPurse(fields.fromId)
      const outcome = await runCommand({ kind: 'give', id: commandId, ...fields })
      const { joined } = roomLink()
      const isShown = joined || getSeat().role === 'dm'
      tellOutcome(outcome, joined ? 'Transfer recorded and added to party messages.' : 'Transfer recorded.', {
        pending: savedAsPending(),
        ...(isShown && {
          receipt: {
            title: 'Transfer receipt',
            commandId,
            ...(fields.holdingId !== null && { holdingId: `${commandId}-item` }),
          },
        }),
      })
    }, 'That transfer could not be saved.'),

  /** Gives what went wrong, for the form to show in place; null when it worked. */
  split: async (fields: CommandFields<'coin-split'>, { commandId }: OnceOptions = {}): Promise<string | null> => {
    const fault = await commandFault(
      { kind: 'coin-split', id: commandId, ...fields },
      {
        text: `Coins split. ${appearsOnce()}`,
        pending: 'Split saved as pending. Check sync status.',
        fallback: 'The split could not be saved.',
        refused: (reason) => `Nothing was split. ${reason}`,
      },
    )
    // To take back coins that came in just before would now take others from the purse.
    if (fault === null) dismissToastsToPress()
    return fault
  },

  sellAndSplit: (fields: CommandFields<'sale-split'>, { commandId }: OnceOptions = {}): Promise<string | null> =>
    commandFault(
      { kind: 'sale-split', id: commandId, ...fields },
      {
        text: `Sold and split. ${appearsOnce()}`,
        pending: 'Sale and split saved as pending. Check sync status.',
        fallback: 'The sale could not be saved.',
        refused: (reason) => `Nothing was sold or split. ${reason}`,
      },
    ),
}
