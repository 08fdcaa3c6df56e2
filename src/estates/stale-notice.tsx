import type { ReactNode } from 'react'
import { Button } from '#ui/controls/button.tsx'

interface StaleNoticeProps {
  draft: { isStale: boolean; reload: (title: string) => Promise<boolean> }
  /** Says what changed. */
  children: ReactNode
}

/** Somebody else saved the record that is being edited: saving over it is refused, so the way out stands here. */
export function StaleNotice({ draft, children }: StaleNoticeProps) {
  if (!draft.isStale) return null
  return (
    <div role="status" className="banner work-wide">
      <p>{children} What you typed is still here.</p>
      <Button variant="ghost" onClick={() => void draft.reload('Discard what you typed and reload?')}>
        Reload
      </Button>
    </div>
  )
}
