import { parseOrRefuse } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { type Command, commandSchema } from '#model/engine/vocabulary.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { changeCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { type CommandReceipt, readReceipts, receiptHash, withReceipt } from '../rules/receipts.ts'

/** A device without a player's seat belongs to the DM. */
const deviceActor: Actor = { id: 'local', name: 'Dungeon master', role: 'dm', purseIds: [] }

/** A command as a screen builds it; one without an id is new every time it is sent. */
export type DeviceCommand = Command extends infer C
  ? C extends Command
    ? Omit<C, 'id'> & { id?: string }
    : never
  : never

/** Applies a command to the open campaign, once for each id, and gives the campaign as it then is. */
export async function runDeviceCommand(input: DeviceCommand): Promise<CampaignTable> {
  const command = parseOrRefuse(commandSchema, { ...input, id: input.id ?? crypto.randomUUID() })
  const receipt =
    input.id === undefined ? undefined : { id: input.id, hash: await receiptHash(command), at: Date.now() }
  return changeCampaign(async (table, transaction) => {
    if (receipt && (await isApplied(transaction, receipt))) return table
    return applyCommand(table, deviceActor, command, { source: 'local', manualRolls: true })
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
