import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { UnreadBadgeSlot } from '../chat/unread-badge-slot.tsx'
import { AppLink } from '../links/app-link.tsx'

/** The way to what the party writes; for the DM also to the shared room, which players have among their places. */
export function MessagesLink() {
  return (
    <AppLink href="/share?chat=1" className="btn btn--bare btn--square">
      <NavigationEmblem icon="Messages" size={27} />
      <UnreadBadgeSlot name="Messages" />
    </AppLink>
  )
}
