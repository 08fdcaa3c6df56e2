import { sha256 } from '@noble/hashes/sha2.js'
import { hexText } from '#contract/cryptography.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { changeCampaign } from '../db/change-table.ts'
import { localActor } from '../device/seat.ts'
import { type CommandReceipt, withReceipt } from '../rules/receipts.ts'
import { assertActionContext, captureActionContext } from '../state/action-context.ts'
import { assertNotPreviewing } from '../state/preview.ts'

interface Once {
  /** What was asked for, so that the same press counts once; without it, every call counts. */
  as?: { id: string; text: string }
  /** Throws when the action may no longer write; asked again after every wait. */
  check?: () => void
  /** Works the change out on the table that this window knows, while the disk still answers. */
  foresee?: (table: CampaignTable, actor: Actor) => void
}

type Change = (
  table: CampaignTable,
  actor: Actor,
  transaction: IDBTransaction,
) => CampaignTable | Promise<CampaignTable>

/** The fingerprint of a command's text. The browser's own takes longer to answer than this one to reckon. */
function receiptHash(text: string): string {
  return `v2:${hexText(sha256(new TextEncoder().encode(text)))}`
}

/**
 * Changes the open campaign as whoever sits at this device, and gives it as it then is. An action that began in another
 * campaign or account writes nothing.
 */
export async function changeOnce({ as, check, foresee }: Once, change: Change): Promise<CampaignTable> {
  const begun = captureActionContext()
  const mayGoOn = () => {
    assertNotPreviewing()
    assertActionContext(begun)
    check?.()
  }
  mayGoOn()
  const receipt = as && { id: as.id, hash: receiptHash(as.text), at: Date.now() }
  const changeHere = (table: CampaignTable, transaction: IDBTransaction, applied: CommandReceipt[]) => {
    const receipts = receipt && withReceipt(applied, receipt)
    if (receipt && !receipts) return table
    // In the same transaction as the change, so that a refused action can be sent again.
    if (receipts) transaction.objectStore('meta').put({ id: 'commandReceipts', receipts })
    mayGoOn()
    return change(table, localActor(), transaction)
  }
  return changeCampaign(changeHere, foresee && ((table) => foresee(table, localActor())))
}
