/*
 * Adds the properties of an imported document to the campaign, using the owners and locations that
 * the DM matched to its keys. `terms` compares the campaign with the state the preview was made
 * from, `planPropertyImport` works out the records, and `run` copies them into the draft and
 * writes one event.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { propertyImportDocumentSchema } from '../../records/estates/import/property-import-document.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import { id, key } from '../../records/fields.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import { planPropertyImport } from '../../rules/estates/plan-property-import.ts'
import { importGround, wholeImportGround } from '../../rules/estates/property-import-fingerprint.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { defineCommand } from '../define-command.ts'

/** The DM brings a file of properties; nothing of it runs, costs or earns before the DM says so. */
export const estateImport = defineCommand({
  kind: 'estate-import',
  schema: z.object({
    before: z.string(),
    document: propertyImportDocumentSchema,
    owners: z.record(key, id),
    locations: z.record(key, id),
  }),
  describe: () => 'Import properties',
  terms: (table, { before }) => ({
    'The campaign changed. Review a fresh property import preview.': [
      importGround(table),
      before,
      { or: () => [wholeImportGround(table)] },
    ],
  }),
  run(context, { id: importId, document, owners, locations }) {
    must(!hasPendingDowntime(context.before), 'Cancel pending downtime before importing properties.')
    // Planned in full from the table before the command, so the draft is not touched until the
    // plan is ready.
    const plan = planPropertyImport(context.before, document, { owners, locations }, importId)
    const { holdings, listings, journal } = context.draft
    holdings.push(...plan.holdings)
    listings.push(...plan.listings)
    // A campaign may have no market or property section yet; an empty one is made first, so that
    // there are lists to add to.
    journal.market ??= emptyMarket()
    journal.market.locations.push(...plan.locations)
    journal.propertyOperations ??= emptyPropertyOperations()
    const { templates, materials, sites, postal } = journal.propertyOperations
    templates.push(...plan.templates)
    materials.push(...plan.materials)
    sites.push(...plan.sites)
    // Unlike the lists above, which grow, this overwrites the campaign's postal settings with
    // those the document gives; settings it doesn't mention keep their value.
    Object.assign(postal, document.postalDefaults)
    context.writeEvent({
      summary: `Imported property configurations: ${countOf(document.properties.length, 'record')} awaiting DM review.`,
    })
  },
})
