import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { emptyMarket, readMarket } from '../../records/places/market-state.ts'
import { nameImportRowSchema } from '../../records/places/name-import-row.ts'
import { nameImportFingerprint } from '../../rules/places/name-import-fingerprint.ts'
import { planNameImport } from '../../rules/places/plan-name-import.ts'
import { settlementShopDefaults } from '../../rules/settlements/settlement-profile.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'
import { defineCommand } from '../define-command.ts'

/** The DM brings a list of names: places and closed shops that aren't there yet are created. */
export const marketNameImport = defineCommand({
  kind: 'market-name-import',
  // Even an import that brings no new place gives a city the exchange it lacks.
  closingStep: ensureCityExchanges,
  schema: z.object({ before: z.string(), rows: z.array(nameImportRowSchema).min(1).max(500) }),
  describe: () => 'Import names of locations and shops',
  terms: ({ journal, shops }, { before }) => ({
    'Location or shop names changed elsewhere. Review a fresh import preview.': [
      nameImportFingerprint(readMarket(journal.market), shops),
      before,
    ],
  }),
  run(context, { id: importId, rows }) {
    const { shops, journal } = context.before
    const market = readMarket(journal.market)
    const plan = planNameImport({
      market,
      shops,
      rows,
      importId,
      shopDefaults: (places, locationId) => settlementShopDefaults({ ...journal, market: places }, locationId),
    })
    if (plan.locations.length + plan.shops.length === 0) return
    context.draft.journal.market ??= emptyMarket()
    context.draft.journal.market.locations.push(...plan.locations)
    context.draft.shops.push(...plan.shops)
    // Players would learn from the numbers how much awaits them.
    context.writeEvent({
      summary: `Names imported: ${countOf(plan.locations.length, 'location')}, ${countOf(plan.shops.length, 'shop')}`,
      dmOnly: true,
    })
  },
})
