import { AppLink } from '#shell/links/app-link.tsx'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { ReviewInbox } from './review-inbox.tsx'

/** The inbox, with the way to what players may do. */
export function ReviewScreen() {
  const { hasScreen } = useShellSlots()
  return (
    <>
      <ReviewInbox />
      <p className="flex flex-wrap gap-x-6">
        <AppLink href="/party" className="link">
          Character permissions & editing <span className="arrow">→</span>
        </AppLink>
        {hasScreen('/share') && (
          <AppLink href="/share" className="link">
            Manual report imports & recovery <span className="arrow">→</span>
          </AppLink>
        )}
      </p>
    </>
  )
}
