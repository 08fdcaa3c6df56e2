import type { ReactNode } from 'react'
import type { FavorRequest } from '#model/records/factions/favor-market.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'

export const favorKindLabels = {
  favor: 'Favor',
  item: 'Item',
  secret: 'Secret',
  service: 'Service',
  other: 'Other',
} as const satisfies Record<FavorRequest['kind'], string>

/** What the DM reads as soon as a favor is granted: Favor is spent by itself, and nothing else is done. */
export const owedText = (kind: FavorRequest['kind']) =>
  kind === 'item' ? ' Hand the item over with Party › Add loot.' : ''

const favorStatusLabels = {
  pending: 'Waiting for the DM',
  approved: 'Approved',
  declined: 'Declined',
  withdrawn: 'Withdrawn',
} as const satisfies Record<FavorRequest['status'], string>

interface FavorRequestLineProps {
  request: FavorRequest
  /** Who asked, and what they have. */
  who?: string | undefined
  dm?: boolean
  /** What can be done with it. */
  children?: ReactNode
}

/** What was asked of a faction, and what came of it. A secret is a note on paper: only its buyer and the DM have it. */
export function FavorRequestLine({ request, who, dm = false, children }: FavorRequestLineProps) {
  const { name, cost, status, note, reply, direct, secret, kind } = request
  const isApproved = status === 'approved'
  return (
    <li className="list-line faction-entry">
      <div className="faction-entry-text">
        <p className="faction-name">
          {name} <Badge>{direct ? 'Recorded by the DM' : favorStatusLabels[status]}</Badge>
        </p>
        <p className="small hint figure">
          {cost} Favor{who && ` · ${who}`}
        </p>
        {note && <p className="say">“{note}”</p>}
        {reply && <p className="small max-w-160 whitespace-pre-line">DM: {reply}</p>}
        {isApproved && secret && (
          <p className="slip say max-w-160 mt-2 whitespace-pre-line" data-tone="paper">
            {secret}
          </p>
        )}
        {isApproved && dm && kind === 'item' && (
          <p className="small hint">
            Hand the item over with <AppLink href="/party?action=add">Party › Add loot</AppLink>; approving moved no
            items.
          </p>
        )}
      </div>
      {children}
    </li>
  )
}
