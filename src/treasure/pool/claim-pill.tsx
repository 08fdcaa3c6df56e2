import { lootClaimLabels } from '#model/rules/treasure/pool-lots.ts'
import './claim-pill.css'

const labels = { ...lootClaimLabels, none: 'Not yet', won: 'Won' } as const

/** A claim, as strong as its ink: filled, outlined, only written, and a line that waits for an entry. */
export function ClaimPill({ choice }: { choice: keyof typeof labels }) {
  return <span className={`pool-claim pool-claim--${choice}`}>{labels[choice]}</span>
}
