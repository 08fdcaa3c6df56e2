import { PencilLine, Scale } from 'lucide-react'
import type { TreasurePoolRow as PoolRow } from '#model/view/recap/treasure-pool-rows.ts'
import { formatMoment } from '#shell/history/format-moment.ts'
import { ActivityFold } from './activity-fold.tsx'

interface TreasurePoolRowProps {
  row: PoolRow
  id: string | undefined
  defaultOpen: boolean
}

export function TreasurePoolRow({ row, ...anchor }: TreasurePoolRowProps) {
  const { icon, title, at, detail, total, lines } = row
  const Icon = icon === 'resolve' ? Scale : PencilLine
  return (
    <ActivityFold {...anchor} {...{ title, at, detail, total }} icon={<Icon className="ico" aria-hidden />}>
      {lines.map((line) => (
        <li key={line.id}>
          <span>{line.own ? <strong>{line.who} (you)</strong> : line.who}</span>
          <span>{line.item}</span>
          <span className="small hint">
            {line.detail}
            {line.at !== undefined && ` · ${formatMoment(line.at)}`}
          </span>
        </li>
      ))}
    </ActivityFold>
  )
}
