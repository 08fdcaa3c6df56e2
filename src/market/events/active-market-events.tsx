/*
 * Lists the market events that hold today, filtered by what the seat may know. useActiveEvents
 * does the filtering, and the component adds the heading, the DM's link and the details of each
 * event.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import { marketEventScopeText, permilleText } from '#model/rules/prices/market-event-text.ts'
import { activeMarketEvents } from '#model/rules/prices/market-events.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { useMarketEventData } from './use-market-event-data.ts'

/**
 * One id for three uses: the heading carries it, the section is labelled by it, and useAddressed
 * gets it.
 */
export const activeEventsId = 'active-events'

/** The market events that hold today, as far as this seat knows of them. */
export function useActiveEvents() {
  const isDm = useSeat().role === 'dm'
  const { events, today } = useMarketEventData()
  // Secret events are dropped for everyone but the DM, so whatever uses this hook needs no check
  // of its own.
  return activeMarketEvents(events, today).filter(({ secret }) => isDm || !secret)
}

export function ActiveMarketEvents() {
  const isDm = useSeat().role === 'dm'
  const { names } = useMarketEventData()
  const active = useActiveEvents()
  useAddressed(activeEventsId)
  // Players see no empty section, which could hint at nothing useful; the DM keeps it for the
  // link. The return stands below the hooks, which must run in every render.
  if (!isDm && active.length === 0) return null
  return (
    <section aria-labelledby={activeEventsId}>
      <div className="market-part">
        <h2 id={activeEventsId} className="subheading scroll-mt-24">
          Market events
        </h2>
        {isDm && <ArrowLink href="/features/financial#market-events">Manage market events</ArrowLink>}
      </div>
      {active.length === 0 && <p className="small hint py-2">No market events today.</p>}
      <ul>
        {active.map((event) => (
          <li key={event.id} className="market-event">
            <p className="font-semibold">
              {event.name}
              {event.secret && (
                <>
                  <span className="read-aloud"> · </span> <Badge>secret</Badge>
                </>
              )}
            </p>
            <p className="small hint">
              {permilleText(event.permille)} · {marketEventScopeText(event, names)}
              {isDm && ` · until day ${event.endDay}`}
            </p>
          </li>
        ))}
      </ul>
    </section>
  )
}
