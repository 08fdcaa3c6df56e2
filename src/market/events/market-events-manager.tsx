/*
 * Shows the DM the market events in three sections by status, with a form for a new event below
 * them. One value, inHand, is shared by all the forms: it holds the id of the event whose form is
 * being filled in, or newEvent for the one at the bottom. Each form claims it when focus enters,
 * which takes it from the form that had it. The status is worked out anew on each render, so an
 * event changes sections as the day or its own days change.
 */
import { useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { marketEventStatus } from '#model/rules/prices/market-events.ts'
import { MarketEventForm } from './market-event-form.tsx'
import { MarketEventRow } from './market-event-row.tsx'
import { useMarketEventData } from './use-market-event-data.ts'
import './market-events.css'

/**
 * The first of each pair is compared with what marketEventStatus returns, the second is the
 * heading. Their order is the order of the sections on the page.
 */
const statuses = [
  ['active', 'Active'],
  ['upcoming', 'Upcoming'],
  ['ended', 'Ended'],
] as const

/** Stands for the form of a new event. */
const newEvent = ''

/** All market events, for the DM to add, change and end. */
export function MarketEventsManager() {
  const isDm = useSeat().role === 'dm'
  const { events, today, names } = useMarketEventData()
  const [inHand, setInHand] = useState(newEvent)
  const endedHeading = useRef<HTMLHeadingElement>(null)
  // Has to stay below the hooks, which React needs to run in the same order on every render,
  // whatever the role.
  if (!isDm) return null
  return (
    <div className="grid gap-6">
      <p className="small hint">
        Named, timed price changes, e.g. a blight or a festival. An active event multiplies what shops charge for the
        goods it covers, and what they pay for them, when the price is shown and charged; stored shop prices are not
        rewritten. Days follow Session Time (today is day {today}). Ended events stay here as history.
      </p>
      {statuses.map(([status, label]) => {
        // History runs backwards, the rest forwards: ended events with endDay 4 and 9 appear as 9,
        // 4, while upcoming ones starting on days 4 and 9 appear as 4, 9.
        const shown = events
          .filter((event) => marketEventStatus(event, today) === status)
          .toSorted((a, b) => (status === 'ended' ? b.endDay - a.endDay : a.startDay - b.startDay))
        return (
          <section key={status} aria-label={`${label} market events`}>
            <h3
              ref={status === 'ended' ? endedHeading : undefined}
              tabIndex={-1}
              className="caps pb-1.5 border-b border-ruled"
            >
              {label} ({shown.length})
            </h3>
            {shown.length === 0 && <p className="small hint py-2">None.</p>}
            <ul>
              {shown.map((event) => (
                <MarketEventRow
                  key={event.id}
                  event={event}
                  today={today}
                  names={names}
                  isInHand={inHand === event.id}
                  onHand={(isTaken) => setInHand(isTaken ? event.id : newEvent)}
                  onEnded={() => {
                    // An ended event's row has no form, so leaving its id here would mean that no
                    // form on the page is in hand.
                    setInHand(newEvent)
                    // The event goes there, and takes the button that was pressed with it.
                    endedHeading.current?.focus({ preventScroll: true })
                  }}
                />
              ))}
            </ul>
          </section>
        )
      })}
      <section className="grid gap-3" onFocus={() => setInHand(newEvent)}>
        <h3 className="subheading">Add a market event</h3>
        <MarketEventForm event={null} isInHand={inHand === newEvent} />
      </section>
    </div>
  )
}
