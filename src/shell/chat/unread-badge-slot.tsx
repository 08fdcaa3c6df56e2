import { useRoomLink } from '#ledger/use-ledger.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

const PlainName = ({ name }: UnreadBadgeProps) => name && <span className="read-aloud">{name}</span>
const UnreadBadge = lazyPart(async () => (await import('./unread-badge.tsx')).UnreadBadge, PlainName)

export interface UnreadBadgeProps {
  /** Names the link that the badge stands in, when nothing else does. */
  name?: string
}

/** How many messages wait at a place. It loads with a shared room, since nothing waits elsewhere. */
export function UnreadBadgeSlot({ name }: UnreadBadgeProps) {
  const { joined } = useRoomLink()
  return joined ? <UnreadBadge name={name} /> : <PlainName name={name} />
}
