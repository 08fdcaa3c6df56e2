/*
 * Saves, creates or removes one location of the market, told apart by which of the stored record
 * and `after` exist. A run first lets a city's own exchange follow the city, then refuses a
 * removal while something is still at the place, and after that writes the locations, clears a
 * settlement profile that has lost its settlement and records the event. What is stored is looked
 * up in `context.before`, while the check for emptiness looks at the draft, so it sees what the
 * run has already taken out.
 */
import { current } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { joinNames } from '../../base/text.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import { type MarketLocation, marketLocationSchema } from '../../records/places/market-location.ts'
import { emptyMarket, readMarket } from '../../records/places/market-state.ts'
import { namesAtLocation } from '../../rules/places/names-at-location.ts'
import { isSettlementKind } from '../../rules/settlements/settlement-profile.ts'
import { clearSettlementProfile } from '../../rules/settlements/store-settlements.ts'
import { removeUntouchedCityExchanges, renameUntouchedCityExchanges } from '../../rules/trade/follow-city.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

const mostNamed = 6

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
  saves: 'after',
  run(context, { locationId, after }) {
    const { locations } = readMarket(context.before.journal.market)
    const stored = findById(locations, locationId)
    // A removal has no id to compare, so it passes. Otherwise a record with another id would take
    // the place of the one that was looked up.
    must(!after || after.id === locationId, 'Location identity cannot change.')
    // This has to come before the check for emptiness: an exchange that goes with its city is then
    // out of the draft and can't hold the place any more.
    if (stored?.kind === 'city') followCity(context, stored, after)
    if (!after) assertEmpty(context, locationId)

    const gone = stored?.name ?? 'a removed place'
    const { journal } = context.draft
    journal.market ??= emptyMarket()
    journal.market.locations = withReplaced(locations, stored, after)
    // A place that stays but stops being a settlement loses its profile just as a removed one
    // does. The event is written only if there was something to clear.
    if ((!after || !isSettlementKind(after)) && clearSettlementProfile(journal, locationId))
      context.writeEvent({ summary: `Settlement profile cleared: ${gone}`, dmOnly: true })
    context.writeEvent(
      after ? { summary: `Location saved: ${after.name}`, locationId } : { summary: `Location removed: ${gone}` },
    )
    return stored
  },
})

/** Whoever looks for what holds a place would hardly think of each person and exchange there. */
function assertEmpty({ draft }: CommandContext, locationId: string): void {
  const names = namesAtLocation(current(draft) as CampaignTable, locationId)
  // Up to six names are shown in full. With eight, the first six are followed by "2 more".
  const shown = names.length > mostNamed ? [...names.slice(0, mostNamed), `${names.length - mostNamed} more`] : names
  must(
    names.length === 0,
    `Move the party, child locations, assigned shops and properties before removing this location. Still here: ${joinNames(shown)}.`,
  )
}

/** The city's own exchange goes by its name, and goes with it. */
function followCity({ draft, before }: CommandContext, city: MarketLocation, after: MarketLocation | null): void {
  // A removed city and one that turns into another kind of place are treated alike. A city that
  // keeps both kind and name leaves its exchanges alone.
  if (after?.kind !== 'city') removeUntouchedCityExchanges(draft, before, city)
  else if (after.name !== city.name) renameUntouchedCityExchanges(draft, before, city, after)
}
