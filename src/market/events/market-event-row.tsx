/*
 * Renders one market event as a list entry and, until the event has ended, offers to end it at
 * once or to change it in a form that opens beneath. Whether that form is open, and whether it
 * holds unsaved input, is kept here. Which form on the page is in hand is kept by the parent: the
 * row reports through onHand and gets the answer back as isInHand. The status worked out from the
 * event and today decides both the wording of the days and whether the actions appear.
 */
import { useRef, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import type { MarketEvent } from '#model/records/trade/market-event.ts'
import { marketEventScopeText, permilleText, type ScopeNames } from '#model/rules/prices/market-event-text.ts'
import { marketEventStatus } from '#model/rules/prices/market-events.ts'
import { confirmDiscard } from '#platform/dialogs.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { MarketEventForm } from './market-event-form.tsx'

interface MarketEventRowProps {
  event: MarketEvent
  today: number
  names: ScopeNames
  /** Its form is the one being filled in. */
  isInHand: boolean
  /**
   * Called with true when the form opens and again whenever focus enters it, since another form
   * may have been taken in hand meanwhile; with false when it closes.
   */
  onHand: (isInHand: boolean) => void
  onEnded: () => void
}

export function MarketEventRow({ event, today, names, isInHand, onHand, onEnded }: MarketEventRowProps) {
  const [isEditing, setEditing] = useState(false)
  const [isDirty, setDirty] = useState(false)
  // The key is the whole event as text, not only its id, so a change to any field gives a
  // different key.
  const { commandId, renew } = useCommandId(JSON.stringify(event))
  const { isBusy, error, send } = useCommandForm({ done: '', failed: "The event wasn't ended." })
  const editButton = useRef<HTMLButtonElement>(null)
  // Serves the Edit button as well as the form's onDone. The form leaves the page with isEditing,
  // so focus moves to the button that opened it instead of being lost with a removed field.
  const close = () => {
    setEditing(false)
    onHand(false)
    editButton.current?.focus()
  }
  // Opening needs no question. Closing asks only if the form reported unsaved input, and a refusal
  // leaves everything as it was.
  const toggle = async () => {
    if (!isEditing) {
      setEditing(true)
      onHand(true)
    } else if (!isDirty || (await confirmDiscard(['market event']))) close()
  }
  const end = () =>
    send(
      () => ({ id: commandId, kind: 'market-event-end', eventId: event.id, before: event }),
      () => {
        renew()
        onEnded()
      },
    )

  return (
    <li className="event">
      <div>
        <p className="font-semibold">
          {event.name}
          {event.secret && ' · secret'}
        </p>
        <p className="small hint">
          {permilleText(event.permille)} · {marketEventScopeText(event, names)}
        </p>
        <p className="small hint">{daysText(event, today)}</p>
        {event.note && <p className="small">{event.note}</p>}
      </div>
      {marketEventStatus(event, today) !== 'ended' && (
        <>
          <div className="event-actions">
            <Button variant="ghost" aria-label={`End now: ${event.name}`} disabled={isBusy} onClick={() => void end()}>
              {isBusy ? 'Ending…' : 'End now'}
            </Button>
            <Button
              ref={editButton}
              variant="ghost"
              aria-label={`${isEditing ? 'Close edit' : 'Edit'}: ${event.name}`}
              aria-pressed={isEditing}
              onClick={() => void toggle()}
            >
              {isEditing ? 'Close edit' : 'Edit'}
            </Button>
          </div>
          <FormMessages error={error} notice="" />
          {isEditing && (
            <div className="event-edit" onFocus={() => onHand(true)}>
              <MarketEventForm event={event} isInHand={isInHand} onDone={close} onDirty={setDirty} />
            </div>
          )}
        </>
      )}
    </li>
  )
}

function daysText(event: MarketEvent, today: number): string {
  const { startDay, endDay } = event
  const status = marketEventStatus(event, today)
  if (status === 'upcoming') return `Starts day ${startDay} · ends day ${endDay}`
  if (status === 'active') return `Since day ${startDay} · ends day ${endDay}`
  // endDay is the first day without the event, so one that ran from day 3 with endDay 8 reads
  // "Days 3–7". With both on day 3 the range would read "Days 3–2", hence the wording of its own.
  return endDay === startDay ? `Ended on its start day (day ${startDay})` : `Days ${startDay}–${endDay - 1} · ended`
}
