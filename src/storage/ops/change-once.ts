import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { changeCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { localActor } from '../device/seat.ts'
import { type CommandReceipt, readReceipts, receiptHash, withReceipt } from '../rules/receipts.ts'
import { assertActionContext, captureActionContext } from '../state/action-context.ts'
import { assertNotPreviewing } from '../state/preview.ts'

interface Once {
  /** What was asked for, so that the same press counts once; without it, every call counts. */
  as?: { id: string; text: string }
  /** Throws when the action may no longer write; asked again after every wait. */
  check?: () => void
}

type Change = (
  table: CampaignTable,
  actor: Actor,
  transaction: IDBTransaction,
) => CampaignTable | Promise<CampaignTable>

/**
 * Changes the open campaign as whoever sits at this device, and gives it as it then is. An action that began in another
 * campaign or account writes nothing.
 */
export async function changeOnce({ as, check }: Once, change: Change): Promise<CampaignTable> {
  const begun = captureActionContext()
  const mayGoOn = () => {
    assertNotPreviewing()
    assertActionContext(begun)
    check?.()
  }
  mayGoOn()
  // Hashing takes a moment that no transaction would wait for.
  const receipt = as && { id: as.id, hash: await receiptHash(as.text), at: Date.now() }
  mayGoOn()
  return changeCampaign(async (table, transaction) => {
    if (receipt && (await isApplied(transaction, receipt))) return table
    mayGoOn()
    return change(table, localActor(), transaction)
  })
}

/** Leaves the receipt in the same transaction as the change, so that a refused action can be sent again. */
async function isApplied(transaction: IDBTransaction, receipt: CommandReceipt): Promise<boolean> {
  const meta = transaction.objectStore('meta')
  const receipts = withReceipt(readReceipts(await idbRequest<unknown>(meta.get('commandReceipts'))), receipt)
  if (!receipts) return true
  meta.put({ id: 'commandReceipts', receipts })
  return false
}
