/*
 * Lays a prepared row out as a fold with one part for each of its lines. Totals and items arrive
 * ready to show; what is left to do here is to pick the icon and to word a line's time.
 */
import type { TreasurePoolRow as PoolRow } from '#model/view/recap/treasure-pool-rows.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { ActivityFold, ActivityPart } from './activity-fold.tsx'

interface TreasurePoolRowProps {
  row: PoolRow
  id: string | undefined
  defaultOpen: boolean
}

export function TreasurePoolRow({ row, ...anchor }: TreasurePoolRowProps) {
  // Just `resolve` gets the gift; whatever else `icon` says becomes `Turn`.
  const { icon, title, at, detail, total, lines } = row
  return (
    <ActivityFold
      {...anchor}
      {...{ title, at, detail }}
      icon={icon === 'resolve' ? 'gift' : 'Turn'}
      total={<span className="activity-total">{total}</span>}
    >
      {lines.map((line) => (
        <ActivityPart
          key={line.id}
          who={line.who}
          isOwn={line.own}
          amount={<span className="activity-total">{line.item}</span>}
        >
          {line.detail}
          {line.at !== undefined && ` · ${formatMoment(line.at)}`}
        </ActivityPart>
      ))}
    </ActivityFold>
  )
}
