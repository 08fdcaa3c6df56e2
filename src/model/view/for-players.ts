/*
 * Gathers the schemas of what players get and uses them to strip the DM's fields from view parts.
 * The schema with the same name as a part gives a reader, and the part is wrapped so that its
 * value goes through that reader.
 */
import { z } from '../base/schema.ts'
import { purseSchema } from '../records/characters/purse.ts'
import { dmFields } from '../records/who-reads.ts'
import { holdingSchema } from '../records/items/holding.ts'
import { journalSchemas } from '../records/journal/journal.ts'
import { ledgerLineSchema } from '../records/ledger/ledger-line.ts'
import { loanRecordSchema } from '../records/lists/loan-record.ts'
import { realmConditionsSchema } from '../records/realm.ts'
import { shopSchema } from '../records/shops/shop.ts'
import { stockLineSchema } from '../records/shops/stock-line.ts'
import { listingSchema } from '../records/trade/listing.ts'
import { withoutFields } from '../records/without-fields.ts'
import { type ViewPart, viewPart } from './viewing.ts'

/** What all that players get consists of. */
export const campaignSchemas = {
  ...journalSchemas,
  purses: z.array(purseSchema),
  holdings: z.array(holdingSchema),
  shops: z.array(shopSchema),
  stock: z.array(stockLineSchema),
  ledger: z.array(ledgerLineSchema),
  listings: z.array(listingSchema),
  loans: z.array(loanRecordSchema),
  realm: realmConditionsSchema,
}

/** Parts of a campaign as players get them: nothing in them that is `dmOnly`. */
export function forPlayers<Parts extends { [Name in keyof typeof campaignSchemas]?: ViewPart<unknown> }>(
  parts: Parts,
): Parts {
  // Readers are made here, when the parts are put together, and not again for each viewing.
  const entries = Object.entries(parts as Record<string, ViewPart<unknown>>).map(([name, part]) => {
    const read = withoutFields(dmFields, campaignSchemas[name as keyof typeof campaignSchemas])
    // A schema with nothing for the DM alone gives no reader, so the part itself is handed back
    // without another step around it.
    return [name, read ? viewPart((viewing) => [part(viewing)], read) : part]
  })
  return Object.fromEntries(entries) as Parts
}
