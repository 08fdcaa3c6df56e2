import { canonicalJson } from '#model/base/canonical-json.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { applyCommands } from '#model/engine/apply-commands.ts'
import { type Command, commandSchema } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { rollD100 } from '#platform/random.ts'
import { changeCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { localActor } from '../device/seat.ts'
import { playerLinkRefusal } from '../rules/player-link.ts'
import { type CommandReceipt, readReceipts, receiptHash, withReceipt } from '../rules/receipts.ts'
import { assertActionContext, captureActionContext } from '../state/action-context.ts'
import { assertNotPreviewing } from '../state/preview.ts'

type WithoutId<C> = C extends { id: string } ? Omit<C, 'id'> & { id?: string } : never

/** A command as a screen builds it; one without an id is new every time it is sent. */
export type DeviceCommand = WithoutId<Command>

export interface CommandHooks {
  /** Throws when the action may no longer write; asked again after every wait. */
  check?: () => void
  /** True: nothing is left to do, though the id counts as used. */
  skip?: (table: CampaignTable) => boolean
  /** Adds to what the command made of the campaign. */
  amend?: (table: CampaignTable) => CampaignTable
}

/** Applies a command to the open campaign, once for each id, and gives the campaign as it then is. */
export async function runDeviceCommand(input: DeviceCommand, hooks: CommandHooks = {}): Promise<CampaignTable> {
  const command = withId(input)
  const text = input.id === undefined ? undefined : () => commandText(command)
  return applyOnce(input.id, text, hooks, (table, actor) => {
    const refusal = actor.role === 'player' ? playerLinkRefusal(command.kind) : undefined
    return refusal ? refuse(refusal) : applyCommand(table, actor, command, optionsFor(actor.role))
  })
}

/** Applies several commands together, all or none, once for the batch's id. */
export async function runDeviceBatch(
  batchId: string | undefined,
  inputs: readonly DeviceCommand[],
  hooks: CommandHooks = {},
): Promise<CampaignTable> {
  must(inputs.length > 0, 'There is nothing to do.')
  const commands = inputs.map(withId)
  return applyOnce(
    batchId,
    () => canonicalJson(commands.map(commandText)),
    hooks,
    (table, actor) => applyCommands(table, actor, commands, () => optionsFor(actor.role)),
  )
}

function withId(input: DeviceCommand): Command {
  return parseOrRefuse(commandSchema, { ...input, id: input.id ?? crypto.randomUUID() })
}

function commandText(command: Command): string {
  return canonicalJson(command)
}

function optionsFor(role: 'dm' | 'player'): ApplyOptions {
  return { source: 'local', random: rollD100, manualRolls: role === 'dm' }
}

type Apply = (table: CampaignTable, actor: ReturnType<typeof localActor>) => CampaignTable

async function applyOnce(
  id: string | undefined,
  text: (() => string) | undefined,
  { check, skip, amend }: CommandHooks,
  apply: Apply,
): Promise<CampaignTable> {
  const begun = captureActionContext()
  const mayGoOn = () => {
    assertNotPreviewing()
    assertActionContext(begun)
    check?.()
  }
  mayGoOn()
  // Hashing takes a moment that no transaction would wait for.
  const receipt = id !== undefined && text ? { id, hash: await receiptHash(text()), at: Date.now() } : undefined
  mayGoOn()
  return changeCampaign(async (table, transaction) => {
    if (receipt && (await isApplied(transaction, receipt))) return table
    mayGoOn()
    if (skip?.(table)) return table
    const after = apply(table, localActor())
    return amend ? amend(after) : after
  })
}

/** Leaves the receipt in the same transaction as the change, so that a refused command can be sent again. */
async function isApplied(transaction: IDBTransaction, receipt: CommandReceipt): Promise<boolean> {
  const meta = transaction.objectStore('meta')
  const receipts = withReceipt(readReceipts(await idbRequest<unknown>(meta.get('commandReceipts'))), receipt)
  if (!receipts) return true
  meta.put({ id: 'commandReceipts', receipts })
  return false
}
