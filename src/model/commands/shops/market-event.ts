/*
 * Two commands keep the campaign's market events: one adds or edits an event, the other ends it
 * early. Both look up the stored event in `context.before`, check that it is still open, write a
 * new array to the draft and return the stored event. Nothing is removed here, so ended events
 * stay in the array and count towards its limit.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { readMarket } from '../../records/places/market-state.ts'
import {
  type MarketEvent,
  marketEventId,
  marketEventSchema,
  maxMarketEvents,
  tooManyMarketEvents,
} from '../../records/trade/market-event.ts'
import { permilleText } from '../../rules/prices/market-event-text.ts'
import { campaignDay, marketEventStatus } from '../../rules/prices/market-events.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

/**
 * Used both as the command's `terms` and in `run`, so an event that is gone is refused in the same
 * words as one that changed.
 */
const editedMeanwhile = 'This market event changed. Refresh before editing it.'
const endedMeanwhile = 'This market event changed. Refresh before ending it.'

/** The DM announces a market event, or changes one that hasn't ended. */
export const marketEvent = defineCommand({
  kind: 'market-event',
  schema: z.strictObject({ eventId: marketEventId, before: marketEventSchema.nullable(), after: marketEventSchema }),
  describe: ({ before, after }) => `${before ? 'Edit' : 'Add'} market event: ${after.name}`,
  terms: editedMeanwhile,
  saves: 'after',
  run(context, { eventId, before, after }) {
    const { marketEvents = [] } = context.before.journal
    const stored = findById(marketEvents, eventId)
    // An edit puts `after` in the place of the event found by `eventId`; with another id in it,
    // the stored event would lose its identity.
    must(after.id === eventId, 'Choose one market event to change.')
    // A null `before` means adding, and then the id must be free. Otherwise it is an edit, which
    // needs a stored event that hasn't ended.
    if (before) {
      must(stored, editedMeanwhile)
      must(isOpen(context, stored), 'Ended market events stay as recorded.')
    } else {
      must(!stored, 'This market event already exists. Refresh before adding it again.')
      // Only adding is held to the limit, so a full campaign can still edit its open events.
      must(marketEvents.length < maxMarketEvents, tooManyMarketEvents)
    }
    assertSound(context, after)

    // An edited event keeps its place in the array, and a new one goes to the end.
    context.draft.journal.marketEvents = stored
      ? marketEvents.map((event) => (event === stored ? after : event))
      : [...marketEvents, after]
    const { name, permille, startDay, endDay, secret } = after
    const what = `${stored ? 'edited' : 'added'}: ${name}, ${permilleText(permille)}, days ${startDay}–${endDay}`
    tell(context, `Market event ${what}${secret ? ' (secret)' : ''}`)
    // For an added event this is undefined, as nothing was stored before.
    return stored
  },
})

/** The DM ends a market event today; one that hasn't begun never will. */
export const marketEventEnd = defineCommand({
  kind: 'market-event-end',
  schema: z.strictObject({ eventId: marketEventId, before: marketEventSchema }),
  describe: ({ before }) => `End market event: ${before.name}`,
  terms: endedMeanwhile,
  run(context, { eventId }) {
    const { marketEvents = [] } = context.before.journal
    const stored = findById(marketEvents, eventId)
    must(stored, endedMeanwhile)
    must(isOpen(context, stored), 'This market event has already ended.')
    // An event of days 3 to 6 ended on day 4 gets 4. Ended on day 1 it gets 3, never an end before
    // its start.
    const endDay = Math.max(campaignDay(context.before.journal), stored.startDay)
    context.draft.journal.marketEvents = marketEvents.map((event) => (event === stored ? { ...event, endDay } : event))
    tell(context, `Market event ended on day ${endDay}: ${stored.name}`)
    return stored
  },
})

/**
 * An event that hasn't begun counts as open too, so it can still be edited or called off.
 */
function isOpen({ before }: CommandContext, event: MarketEvent): boolean {
  return marketEventStatus(event, campaignDay(before.journal)) !== 'ended'
}

/**
 * Checked when an event is added or edited, not when it is ended; that is how an event called off
 * early may have its end on its start day.
 */
function assertSound({ before }: CommandContext, { startDay, endDay, scope }: MarketEvent): void {
  must(endDay > startDay, 'A market event lasts at least one day.')
  must(endDay - startDay <= 3650, 'A market event lasts at most 3,650 days.')
  // The scope must name a place or shop that exists at the time of saving. Locations are looked up
  // in the market state, shops on the table itself.
  if (scope.kind === 'location' && !findById(readMarket(before.journal.market).locations, scope.locationId))
    refuse('Choose an existing location for this market event.')
  if (scope.kind === 'shop' && !findById(before.shops, scope.shopId))
    refuse('Choose an existing shop for this market event.')
}

/**
 * The event is for the DM alone whether or not the market event is secret; secrecy only adds a
 * word to the summary.
 */
function tell(context: CommandContext, summary: string): void {
  context.writeEvent({ kind: 'prices', summary, dmOnly: true })
}
