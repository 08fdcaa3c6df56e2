import { countOf } from '#model/base/text.ts'
/** What waits for the DM, behind the name of the Desk. */
export function ReviewBadge({ count, descriptionId }: { count: number; descriptionId: string }) {
  if (count === 0) return null
  return (
    <>
      {/* A figure is no part of what the link or button is called. */}
      <span className="count" data-count={count > 99 ? '99+' : count} aria-hidden />
      <span id={descriptionId} hidden>
        {countOf(count, 'request')} waiting in Review Inbox
      </span>
    </>
  )
}
