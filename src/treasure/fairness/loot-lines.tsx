import { FactRow } from '#ui/lists/fact-row.tsx'
import { Worth } from '#ui/money/worth.tsx'

interface LootLinesProps {
  coins: number
  items: number
  /** What it is held against, and how that is called. */
  average?: { label: string; copper: number } | false | null | undefined
}

/** What a total of loot is made of. */
export function LootLines({ coins, items, average }: LootLinesProps) {
  const lines = [{ label: 'Coins', copper: coins }, { label: 'Items at recorded value', copper: items }, average]
  return (
    <dl className="lines">
      {lines.map(
        (line) =>
          line && (
            <FactRow key={line.label} label={line.label}>
              <Worth copper={line.copper} ruled />
            </FactRow>
          ),
      )}
    </dl>
  )
}
