import { lazy, Suspense } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'

const UnreadBadge = lazy(async () => ({ default: (await import('./unread-badge.tsx')).UnreadBadge }))

export interface UnreadBadgeProps {
  /** Names the link that the badge stands in, when nothing else does. */
  name?: string
}

/** How many messages wait at a place. It loads with a shared room, since nothing waits elsewhere. */
export function UnreadBadgeSlot({ name }: UnreadBadgeProps) {
  const { joined } = useRoomLink()
  const plain = name && <span className="sr-only">{name}</span>
  return <Suspense fallback={plain}>{joined ? <UnreadBadge name={name} /> : plain}</Suspense>
}
