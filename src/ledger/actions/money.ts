import { toast } from 'sonner'
import type { Coins } from '#model/base/money/coins.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { outcomeMessage } from '#rooms/command-outcome.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { assertDmSeat, assertDmTurn, assertOwnPurse } from '../guards.ts'
import { failureText, pendingText, reportCommand, runCommand } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import type { CommandFields, OnceOptions } from './action-input.ts'
import { reversal } from './reversal.ts'

const isPlayerLink = () => getSeat().role === 'player' && !roomLink().joined

export const moneyActions = {
  /** Reverses a recorded movement: the way back from a slip. */
  voidLine: async (line: LedgerLine): Promise<boolean> =>
    reportCommand(reversal(line, 'DM ledger correction.'), {
      guard: assertDmSeat,
      text: 'That line was voided.',
      pending: outcomeMessage({ status: 'pending' }),
      fallback: 'That line could not be reversed.',
    }),

  /** Pays from an account (a negative amount) or into it. */
  post: (purseId: string, copper: number, summary: string, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const id = commandId ?? crypto.randomUUID()
    const command = { kind: 'post', id, purseId, copper, summary: summary.trim() } as const
    return reportCommand(command, {
      guard: assertDmTurn,
      text: 'Ledger updated.',
      undo: () => void undoLine(id),
      fallback: 'That change could not be saved.',
    })
  },

  /** `before` are the coins that the user saw: money that came in meanwhile is never lost. */
  setPurseCoins: (purseId: string, before: Coins, coins: Coins, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const command = { kind: 'set-coins', id: commandId, purseId, before, coins } as const
    return reportCommand(command, {
      guard: assertDmTurn,
      text: 'Coin updated.',
      fallback: 'That change could not be saved.',
    })
  },

  makeChange: (purseId: string, before: Coins, after: Coins, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const command = { kind: 'coin-exchange', id: commandId, purseId, before, after } as const
    return reportCommand(command, { text: 'Change made.', fallback: 'The coins could not be exchanged.' })
  },

  give: async (
    fields: CommandFields<'give'>,
    { commandId = crypto.randomUUID() }: OnceOptions = {},
  ): Promise<boolean> => {
    try {
      assertOwnPurse(fields.fromId)
      const { status } = await runCommand({ kind: 'give', id: commandId, ...fields })
      const isShown = roomLink().joined || getSeat().role === 'dm'
      const text = 'Transfer recorded and added to party messages.'
      toastWithActions(status === 'pending' ? pendingText : text, {
        ...(isShown && {
          receipt: {
            title: 'Transfer receipt',
            commandId,
            ...(fields.holdingId !== null && { holdingId: `${commandId}-item` }),
          },
        }),
      })
      return true
    } catch (error) {
      toast.error(failureText(error, 'That transfer could not be saved.'))
      return false
    }
  },

  /** Gives what went wrong, for the form to show in place; null when it worked. */
  split: (fields: CommandFields<'coin-split'>, options: OnceOptions = {}): Promise<string | null> => {
    return sendSplit(
      { kind: 'coin-split', id: options.commandId, ...fields },
      {
        done: 'Coins split. It appears once in Activity and the party chat.',
        pending: 'Split saved as pending. Check sync status.',
        failed: 'The split could not be saved.',
        link: "Splitting coins isn't available on a player link. Ask the DM to split, or use Give.",
      },
    )
  },

  sellAndSplit: (fields: CommandFields<'sale-split'>, options: OnceOptions = {}): Promise<string | null> => {
    return sendSplit(
      { kind: 'sale-split', id: options.commandId, ...fields },
      {
        done: 'Sold and split. It appears once in Activity and the party chat.',
        pending: 'Sale and split saved as pending. Check sync status.',
        failed: 'Nothing was sold or split.',
        link: "Sell and split isn't available on a player link. Ask the DM, or sell one item at a shop.",
      },
    )
  },
}

/** Takes a movement back that was just recorded. */
async function undoLine(id: string): Promise<void> {
  const line = getSnapshot().table?.ledger.find((candidate) => candidate.id === id)
  if (line) await moneyActions.voidLine(line)
  else toast.error('That ledger line is no longer available.')
}

async function sendSplit(
  command: Parameters<typeof runCommand>[0],
  texts: Record<'done' | 'pending' | 'failed' | 'link', string>,
): Promise<string | null> {
  if (isPlayerLink()) return texts.link
  try {
    const { status } = await runCommand(command)
    toast.success(status === 'committed' ? texts.done : texts.pending)
    return null
  } catch (error) {
    return failureText(error, texts.failed)
  }
}
