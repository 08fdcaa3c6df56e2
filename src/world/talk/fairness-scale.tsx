import type { PlayerBarterQuote } from '#model/rules/npcs/barter/quote-npc-barter.ts'

const views = {
  'too-low': 'far too low',
  low: 'low',
  close: 'close to fair',
  fair: 'fair',
  generous: 'generous',
} as const

interface FairnessScaleProps {
  quote: Pick<PlayerBarterQuote, 'band' | 'position'>
  npc: string
}

/** A weight on a beam with three marks: below the first a refusal, at the second an even trade, from the third no roll. */
export function FairnessScale({ quote: { band, position }, npc }: FairnessScaleProps) {
  return (
    <span className="talk-scale">
      <span className="talk-beam" aria-hidden>
        <i style={{ left: `${position}%` }} />
      </span>
      <span>
        <span className="hint">{npc}’s view:</span> <strong>{views[band]}</strong>
      </span>
    </span>
  )
}

/** Ten strokes; the tall ones are the chance. */
export function ChancePips({ chance }: { chance: number }) {
  const lit = Math.round(chance / 100)
  return (
    <span className="talk-pips" aria-hidden>
      {Array.from({ length: 10 }, (_, index) => (
        <i key={index} className={index < lit ? undefined : 'is-off'} />
      ))}
    </span>
  )
}
