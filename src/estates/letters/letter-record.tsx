/*
 * Shows one letter with its state, dates and receipt, and offers to cancel it while it can still
 * be stopped. It keeps no state of its own: cancelling sends a command with the letter's id, and
 * the outcome shows once the caller passes the changed letter.
 */
import type { EstateLetter } from '#model/records/estates/estate-post.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { OnTheRoad } from '../on-the-road.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { WorkState } from '../operations/work-state.tsx'
import { OrderWords } from './order-words.tsx'
import type { OrderNames } from './order-text.ts'

interface LetterRecordProps {
  letter: EstateLetter
  /** The campaign's day. */
  day: number
  sender: string
  names: OrderNames
  /**
   * The caller's say on whether this viewer may cancel. The letter's status must allow it as well.
   */
  isCancellable: boolean
}

/** A letter to a manager: what it says, how far it has come, and what came of it. */
export function LetterRecord({ letter, day, sender, names, isCancellable }: LetterRecordProps) {
  const { id, order, status, sentDay, dueDay, receipt } = letter
  // An order of kind "supply" is titled "supply order"; a plain message is just "Letter".
  const title = order.kind === 'message' ? 'Letter' : `${order.kind} order`
  // A blocked letter hasn't been carried out, so it can be cancelled like one on its way. Other
  // statuses get no button.
  const isOpen = status === 'in-transit' || status === 'blocked'
  return (
    <article className="work-record letter" data-status={status}>
      <FantasyIcon ui="Letter" size={40} />
      <div className="work-record-body">
        <h5 className="work-name">
          <span className="work-word">{title}</span>
          <WorkState state={status} />
        </h5>
        {/* The answer to a delivered letter repeats what it said. */}
        {status !== 'delivered' && <OrderWords of={letter} names={names} />}
        {status === 'in-transit' && <OnTheRoad icon="Letter" of={letter} day={day} />}
        <p className="work-meta">
          From {sender} · sent day {sentDay} · due day {dueDay}
        </p>
        <p className="letter-receipt">{receipt}</p>
        {isOpen && isCancellable && (
          <div className="work-acts letter-cancel">
            <PropertyCommandForm
              title="Cancel property letter"
              label="Cancel letter"
              look="action"
              command={() => ({ kind: 'estate-letter-cancel', letterId: id })}
            />
            <p className="work-meta">Postage remains in the ledger.</p>
          </div>
        )}
      </div>
    </article>
  )
}
