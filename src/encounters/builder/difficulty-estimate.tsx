import type { CSSProperties } from 'react'
import { clsx } from 'clsx'
import { clamp } from '#model/base/clamp.ts'
import { type Encounter, encounterDifficulties, type EncounterDifficulty } from '#model/records/encounters/encounter.ts'
import { type DifficultyEstimate as Estimate, estimateEncounterDifficulty } from '#model/rules/encounters/difficulty.ts'

/** How hard the fight would be, in a word and as a rod: shaded is what is wanted, the mark is what there is. */
export function DifficultyEstimate({ encounter }: { encounter: Encounter }) {
  const estimate = estimateEncounterDifficulty(encounter)
  const { label, adjusted, raw, limits } = estimate
  const wanted = encounterDifficulties.indexOf(encounter.difficulty) + 1
  return (
    <section className="builder-estimate" data-tone="paper" aria-label="Difficulty">
      <p aria-live="polite">
        <span className="caps">Estimated:</span> <strong className="great">{label}</strong>
      </p>
      <div className="builder-rod" aria-hidden style={{ '--at': reach(estimate) } as CSSProperties}>
        <i className="builder-wanted" style={{ '--from': wanted } as CSSProperties} />
        {encounterDifficulties.map((word, index) => (
          <span
            key={word}
            className={clsx(word === label && 'is-here')}
            style={{ '--from': index + 1 } as CSSProperties}
          >
            {word}
            <b className="figure">{limits[word].toLocaleString('en')}</b>
          </span>
        ))}
        <i className="builder-mark" />
      </div>
      <p className="small figure builder-xp">
        <strong>{adjusted.toLocaleString('en')}</strong> adjusted XP · <strong>{raw.toLocaleString('en')}</strong> base
        XP
      </p>
    </section>
  )
}

/** Where the mark stands, from 0 to 5: each word takes one part of the rod, however much experience it spans. */
function reach({ label, adjusted, limits }: Estimate): number {
  const index = label === 'trivial' ? -1 : encounterDifficulties.indexOf(label)
  const limitOf = (place: number) => {
    const word: EncounterDifficulty | undefined = encounterDifficulties[place]
    return word ? limits[word] : limits.deadly * 2
  }
  const from = index < 0 ? 0 : limitOf(index)
  return index + 1 + clamp((adjusted - from) / (limitOf(index + 1) - from), 0, 1)
}
