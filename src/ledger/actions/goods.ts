/*
 * Turns what screens do with holdings into edits or commands. Adding, updating and deleting edit
 * the record directly; attunement, identity and uses go out as commands. Most of those commands
 * carry an `expect`, the state that the screen had in front of it. The reporting methods resolve
 * to a boolean, while `addHolding` throws. Messages name an item by `toldHolding` and not by its
 * stored name.
 */
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { usesOf } from '#model/records/items/item-uses.ts'
import { itemDetails } from '#model/rules/items/item-details.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { randomId } from '#contract/cryptography.ts'
import { editOutcome } from '#rooms/command-outcome.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { assertDmTurn } from '../guards.ts'
import { reportCommand, reportEdit, runEdit, savedAsPending, tellOutcome } from '../run.ts'
import type { OnceOptions } from './action-input.ts'
import { campaignNow } from '#storage/state/room-link.ts'

/**
 * Has no id, because `addHolding` gives one.
 */
type NewHolding = Pick<Holding, 'purseId' | 'name' | 'kind' | 'quantity' | 'unitCopper'> &
  Partial<Pick<Holding, 'notes' | 'category' | 'uses' | 'requiresAttunement' | 'unidentified'>> & {
    /** It waits in the treasure pool until it is divided. */
    pooled?: boolean
  }

/**
 * Narrows the device's commands to these two kinds, so that `kind` alone decides which message
 * fits.
 */
type IdentityCommand = Extract<DeviceCommand, { kind: 'item-identify' | 'item-unidentify' }>

export const goodsActions = {
  /** Throws the refusal: the form that adds something shows it in place. */
  addHolding: async ({ pooled, notes = '', category, ...fields }: NewHolding): Promise<void> => {
    const { purseId, name, kind, quantity, unitCopper } = fields
    // Only items get details worked out from their fields; other kinds go without.
    const details = kind === 'item' ? itemDetails(fields) : {}
    // The conditional spreads leave a key out altogether instead of storing it as undefined. Only
    // a pooled holding gets `pool`, with the campaign's time.
    const holding: Holding = {
      id: randomId(),
      purseId,
      name,
      kind,
      quantity,
      unitCopper,
      notes,
      ...(category !== undefined && { category }),
      ...details,
      ...(pooled && { pool: { at: campaignNow(), source: 'add-loot' } }),
    }
    // A refusal leaves the method here, so nothing is told as added. The outcome below is read
    // only after the edit has gone through.
    await runEdit(({ saveHolding }) => saveHolding(holding))
    tellOutcome(editOutcome(), 'Holding added.', {
      pending: savedAsPending(),
      receipt: { title: 'Loot added', holdingId: holding.id },
    })
  },

  /** `shown` is the item that the form began with: what happened to it meanwhile stays. */
  updateHolding: (holding: Holding, shown: Holding): Promise<boolean> =>
    reportEdit(({ saveHolding }) => saveHolding(holding, shown)),

  deleteHolding: (holdingId: string): Promise<boolean> => reportEdit(({ removeHolding }) => removeHolding(holdingId)),

  // `expect` holds the owner and the attunement as shown, where a missing `attuned` counts as
  // false. `override` is sent only when it is set.
  attuneItem: (holding: Holding, attuned: boolean, options: OnceOptions & { override?: boolean } = {}) => {
    const { name } = toldHolding(holding)
    return reportCommand(
      {
        kind: 'item-attune',
        id: options.commandId,
        holdingId: holding.id,
        attuned,
        ...(options.override && { override: true }),
        expect: { purseId: holding.purseId, attuned: holding.attuned === true },
      },
      {
        text: attuned ? `Attuned to ${name}.` : `Attunement to ${name} ended.`,
        fallback: 'The attunement was not changed.',
      },
    )
  },

  setAttunementLimit: async (purse: Purse, limit: number | null, { commandId }: OnceOptions = {}): Promise<boolean> => {
    // Serves the message alone: a limit of null is sent as null, but told as 3 items.
    const count = limit ?? 3
    return reportCommand(
      { kind: 'attunement-limit', id: commandId, purseId: purse.id, limit, expect: purse.attunementLimit ?? null },
      {
        text: `${purse.name} can attune to ${countOf(count, 'item')}.`,
        fallback: 'The limit was not changed.',
      },
    )
  },

  /** Gives an item its cover, or takes it off. */
  itemIdentity: (command: IdentityCommand): Promise<boolean> => {
    // Anything that isn't a reveal is the covering of an item, the only other kind that the type
    // admits.
    const isReveal = command.kind === 'item-identify'
    return reportCommand(command, {
      guard: assertDmTurn,
      text: isReveal
        ? 'Identified. Everyone who can see it now sees the true item.'
        : 'Saved. Players see the item as you described it.',
    })
  },

  // Without `units` the message is “Used” and the name; with 2 it puts “2 ×” before the name. The
  // count of uses and the quantity go along as they were shown.
  spendItemUse: async (
    holding: Holding,
    { commandId, units }: OnceOptions & { units?: number } = {},
  ): Promise<boolean> => {
    const [uses, { quantity }] = [usesOf(holding), holding]
    // An item without uses ends here with false: no command is sent and no message appears.
    if (!uses) return false
    return reportCommand(
      { kind: 'item-use', id: commandId, holdingId: holding.id, expect: { current: uses.current, quantity }, units },
      {
        text: `Used ${units ? `${units} × ` : ''}${toldHolding(holding).name}.`,
        fallback: 'The use was not recorded.',
      },
    )
  },

  // `current` is the count to be set, while `expect.current` is the one shown before. Going from 2
  // to 7 of 7 sends 7 and expects 2, and the message ends in “7 of 7 uses.”
  rechargeItem: async (holding: Holding, current: number, { commandId }: OnceOptions = {}): Promise<boolean> => {
    const { uses, quantity } = holding
    if (!uses) return false
    return reportCommand(
      {
        kind: 'item-recharge',
        id: commandId,
        holdingId: holding.id,
        expect: { current: uses.current, quantity },
        current,
      },
      {
        text: `${toldHolding(holding).name}: ${current} of ${uses.max} uses.`,
        fallback: 'The recharge was not recorded.',
      },
    )
  },
}
