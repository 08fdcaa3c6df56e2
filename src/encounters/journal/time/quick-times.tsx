/*
 * Offers a row of chips, each standing for some hours and, in some cases, a rest. The choices are
 * built anew on each render from the minute of the day and the rest now chosen. A click hands the
 * whole choice to the parent, which keeps the state and passes it back to decide which chip is
 * pressed.
 */
import { useId } from 'react'
import { clamp } from '#model/base/clamp.ts'
import type { SessionTimeReceipt } from '#model/records/party/session-time-receipt.ts'
import { ChipButton } from '#ui/controls/chips.tsx'

type Rest = SessionTimeReceipt['rest']

interface QuickTime {
  label: string
  hours: number
  rest?: Rest
}

interface QuickTimesProps {
  /** Of the campaign's day. */
  minute: number
  hours: number
  rest: Rest
  onChoose: (choice: QuickTime) => void
}

const morning = 6 * 60

/** The hours that pass most often. */
export function QuickTimes({ minute, hours, rest, onChoose }: QuickTimesProps) {
  const legend = useId()
  // From 06:00 on, the next morning is tomorrow's: minute 1380 leaves 1800 − 1380 = 420 minutes,
  // or 7 hours.
  const untilMorning = (minute < morning ? morning : morning + 24 * 60) - minute
  // Whoever has chosen a night by mistake doesn't mean to heal everybody in an hour.
  const noNight = rest === 'long' && { rest: 'none' as const }
  // A choice without a rest leaves the present one as it is.
  const choices: readonly QuickTime[] = [
    { label: '+1 h', hours: 1, ...noNight },
    { label: '+4 h', hours: 4, ...noNight },
    { label: 'Long rest · 8 h', hours: 8, rest: 'long' },
    { label: 'Next morning', hours: clamp(Math.ceil(untilMorning / 60), 1, 24) },
  ]
  return (
    <div className="field" role="group" aria-labelledby={legend}>
      <span id={legend} className="label">
        Quick time
      </span>
      <div className="session-time-quick">
        {choices.map((choice) => (
          <ChipButton
            key={choice.label}
            pressed={hours === choice.hours && (!choice.rest || rest === choice.rest)}
            onClick={() => onChoose(choice)}
          >
            {choice.label}
          </ChipButton>
        ))}
      </div>
    </div>
  )
}
