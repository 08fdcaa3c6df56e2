/*
 * Checks the way from form values to a market event and back, and the sentence given for each kind
 * of invalid field.
 */
import { expect, test } from 'vitest'
import type { MarketEvent } from '#model/records/trade/market-event.ts'
import { marketEventFromDraft, marketEventFormValues } from './market-event-draft.ts'

/**
 * A new event on day 4 with the default length of 7 days, hence the end day 11 below. The spaces
 * around the name test the trimming.
 */
const typed = { ...marketEventFormValues(null, 4), name: ' Feast ' }

test('a form becomes an event, and the event fills the same form', () => {
  const event = marketEventFromDraft({ ...typed, multiplier: '1.2345', secret: true, note: ' x ' }, 'e')
  expect(event).toEqual({
    id: 'e',
    name: 'Feast',
    scope: { kind: 'realm' },
    permille: 1235,
    startDay: 4,
    endDay: 11,
    secret: true,
    note: 'x',
  })
  // Today is 9 here, yet the start day stays 4: a stored event's own days win over today.
  expect(marketEventFromDraft(marketEventFormValues(event as MarketEvent, 9), 'e')).toEqual(event)
})

// Each case spoils one field of an otherwise valid form, so the sentence can come from that field
// alone.
test.each([
  [{ name: ' ' }, 'Name the event.'],
  [{ multiplier: '11' }, 'Choose a multiplier from 0.1 to 10.'],
  [{ multiplier: '0.05' }, 'Choose a multiplier from 0.1 to 10.'],
  [{ startDay: '1.5' }, 'Choose a start day of 0 or later.'],
  [{ days: '3651' }, 'Choose a length of 1 to 3,650 days.'],
  [{ where: 'location' }, 'Choose a location.'],
  [{ where: 'shop' }, 'Choose a shop.'],
] as const)('a form with %j tells what is missing', (fields, sentence) =>
  expect(marketEventFromDraft({ ...typed, ...fields }, 'e')).toBe(sentence),
)
