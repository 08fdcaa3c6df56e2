import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { id } from '../../records/fields.ts'
import { type MarketLocation, marketLocationSchema } from '../../records/places/market-location.ts'
import { emptyMarket, readMarket } from '../../records/places/market-state.ts'
import { isLocationInUse } from '../../rules/places/location-in-use.ts'
import { isSettlementKind } from '../../rules/settlements/settlement-profile.ts'
import { clearSettlementProfile } from '../../rules/settlements/store-settlements.ts'
import { removeUntouchedCityExchanges, renameDefaultCityExchanges } from '../../rules/trade/follow-city.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

/** The DM creates, changes or removes a place. */
export const marketLocation = defineCommand({
  kind: 'market-location',
  schema: z.object({
    locationId: id,
    before: marketLocationSchema.nullable(),
    after: marketLocationSchema.nullable(),
  }),
  batchable: true,
  describe: () => 'Change a location',
  terms: 'This location changed elsewhere. Refresh before saving.',
  run(context, { locationId, after }) {
    context.assertDm()
    const { locations } = readMarket(context.before.journal.market)
    const current = findById(locations, locationId)
    must(!after || after.id === locationId, 'Location identity cannot change.')
    must(
      after || !isLocationInUse(context.before, locationId),
      'Move the party, child locations, assigned shops and properties before removing this location.',
    )
    if (current?.kind === 'city') followCity(context, current, after)

    const gone = current?.name ?? 'a removed place'
    const { journal } = context.draft
    journal.market ??= emptyMarket()
    journal.market.locations = withReplaced(locations, current, after)
    if ((!after || !isSettlementKind(after)) && clearSettlementProfile(journal, locationId))
      context.writeEvent({ summary: `Settlement profile cleared: ${gone}`, dmOnly: true })
    context.writeEvent(
      after ? { summary: `Location saved: ${after.name}`, locationId } : { summary: `Location removed: ${gone}` },
    )
    return current
  },
})

/** The city's own exchange goes by its name, and goes with it. */
function followCity({ draft, before }: CommandContext, city: MarketLocation, after: MarketLocation | null): void {
  if (after?.kind !== 'city') removeUntouchedCityExchanges(draft, before, city)
  else if (after.name !== city.name) renameDefaultCityExchanges(draft, before, city, after)
}
