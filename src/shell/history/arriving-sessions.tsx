/*
 * Shows how many of a campaign's ended sessions have reached the room, once as a sentence and once
 * as a bar. Whether this device is the one that sends them decides what the hint promises.
 */
import { type CSSProperties, useId } from 'react'
import type { Arriving } from '#rooms/history/held-history.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/** How many ended sessions a room has by now of a campaign that went online a while ago. */
export function ArrivingSessions({ done, total, isHere, error }: Arriving) {
  // Makes the sentence the accessible name of the bar, so a screen reader hears both numbers with
  // it.
  const id = useId()
  // With 1 of 4 done, `--at` is 25%.
  return (
    <div className="grid gap-2">
      <p id={id} className="small">
        Ended sessions in the room: <span className="figure">{done}</span> of <span className="figure">{total}</span>
      </p>
      <div
        role="progressbar"
        aria-labelledby={id}
        aria-valuemin={0}
        aria-valuemax={total}
        aria-valuenow={done}
        className="progress"
        style={{ '--at': `${(100 * done) / total}%` } as CSSProperties}
      >
        <i />
      </div>
      <p className="small hint">
        {isHere
          ? 'The others are on their way from this device. You can play meanwhile; if you close this page, they go on when you come back.'
          : 'The others follow while the campaign is open on the device that put it online.'}
      </p>
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}
