import { clsx } from 'clsx'
import type { CSSProperties } from 'react'
import type { Voyage } from '#model/records/fleet/voyage.ts'
import { minutesOfDay } from '#model/rules/finance/campaign-minute.ts'

interface VoyageLogProps {
  voyage: Pick<Voyage, 'durationMinutes' | 'elapsedMinutes' | 'status'>
  from: string
  to: string
}

/** A line from port to port with a mark for each day; the picture above it says the same in words. */
export function VoyageLog({ voyage, from, to }: VoyageLogProps) {
  const { durationMinutes, elapsedMinutes, status } = voyage
  const unit = durationMinutes < minutesOfDay ? { minutes: 60, word: ' h' } : { minutes: minutesOfDay, word: '' }
  const length = durationMinutes / unit.minutes
  const step = roundStep(length / 8)
  const marks = Array.from({ length: Math.floor(length / step) + 1 }, (_, index) => index * step)
  const at = (units: number) => ({ '--at': `${(100 * units) / length}%` }) as CSSProperties
  return (
    <div className={clsx('voyage-log', status === 'blocked' && 'is-blocked')} aria-hidden>
      <span>{from}</span>
      <ol style={at(elapsedMinutes / unit.minutes)}>
        {marks.map((mark) => (
          <li key={mark} className={clsx(mark * unit.minutes <= elapsedMinutes && 'is-past')} style={at(mark)}>
            {mark > 0 && `${mark}${unit.word}`}
          </li>
        ))}
      </ol>
      <span>{to}</span>
    </div>
  )
}

/** 1, 2 or 5 with noughts: the marks of a long voyage stay apart. */
function roundStep(least: number): number {
  const power = 10 ** Math.max(0, Math.floor(Math.log10(least)))
  return power * ([1, 2, 5].find((step) => step * power >= least) ?? 10)
}
