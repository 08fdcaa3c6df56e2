import { countOf } from '#model/base/text.ts'
import type { UnreadBadgeProps } from './unread-badge-slot.tsx'
import { useChatUnread } from './use-chat-unread.ts'

export function UnreadBadge({ name }: UnreadBadgeProps) {
  const { count } = useChatUnread()
  if (count === 0) return name && <span className="read-aloud">{name}</span>
  return (
    <>
      <span className="count" aria-hidden>
        {count > 99 ? '99+' : count}
      </span>
      <span className="read-aloud">{name ? `${name}, ${count} unread` : countOf(count, 'unread message')}</span>
    </>
  )
}
