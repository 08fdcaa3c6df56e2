import { Divide, Swords } from 'lucide-react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { SplitGroup } from '#model/view/recap/split-groups.ts'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { ActivityFold } from './activity-fold.tsx'

interface SplitRowProps {
  split: SplitGroup
  id: string | undefined
  defaultOpen: boolean
  seat: ViewerIdentity
}

/** A split of coins with the line of every account that it touched. */
export function SplitRow({ split, seat, ...anchor }: SplitRowProps) {
  const { source, title, at, detail, copper, lines } = split
  const purses = useLedgerValue((table) => table.purses) ?? []
  const isOwn = (purseId: string) => seat.role === 'player' && seat.purseIds.includes(purseId)
  const Icon = source === 'encounter' ? Swords : Divide
  return (
    <ActivityFold
      {...anchor}
      icon={<Icon className="ico" aria-hidden />}
      title={title}
      at={at}
      detail={['split', detail].filter(Boolean).join(' · ')}
      total={`${source === 'encounter' ? '+' : ''}${formatCopper(copper)}`}
    >
      {lines.map((line) => {
        const name = findById(purses, line.purseId)?.name ?? 'An account'
        const kept = line.split?.keptShare
        return (
          <li key={line.id} data-remainder={line.split?.role === 'remainder' || undefined}>
            <span>{isOwn(line.purseId) ? <strong>{name} (you)</strong> : name}</span>
            <SignedAmount copper={line.copper} label={formatCopper(Math.abs(line.copper))} />
            <span className="small hint">
              {line.summary}
              {kept ? ` (kept its own ${formatCopper(kept)} share)` : ''}
            </span>
          </li>
        )
      })}
    </ActivityFold>
  )
}
