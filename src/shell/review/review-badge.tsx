/** What waits for the DM, behind the name of the Desk. */
export function ReviewBadge({ count, descriptionId }: { count: number; descriptionId: string }) {
  if (count === 0) return null
  return (
    <>
      <span className="count" aria-hidden>
        {count > 99 ? '99+' : count}
      </span>
      <span id={descriptionId} hidden>
        {count} {count === 1 ? 'request' : 'requests'} waiting in Review Inbox
      </span>
    </>
  )
}
