import type { Holding } from '#model/records/items/holding.ts'
import { Button } from '#ui/controls/button.tsx'
import { remainingBulkItems } from './bulk-run.ts'
import { dismissBulkRun, runBulkAction, stoppedText, useStoppedRun } from './run-bulk-action.ts'

interface ResumeBannerProps {
  holdings: readonly Holding[]
  readOnly: boolean
  onFinished: () => void
}

/** On a phone it would begin behind the bars at the bottom. */
const bringIntoSight = (banner: HTMLElement | null) => banner?.scrollIntoView({ block: 'nearest' })

/** Offers the rest of what was stopped in this window, by a refusal or with the window itself. */
export function ResumeBanner({ holdings, readOnly, onFinished }: ResumeBannerProps) {
  const run = useStoppedRun()
  if (!run || (readOnly && run.action !== 'give')) return null
  const remaining = remainingBulkItems(run, holdings).length
  if (remaining === 0) return null
  const resume = async () => {
    if (await runBulkAction(run)) onFinished()
  }
  return (
    <div ref={bringIntoSight} role="status" className="banner mt-2 scroll-mt-24 scroll-mb-36">
      <p>{stoppedText(run, remaining)} Resume sends only what has not moved.</p>
      <Button variant="secondary" onClick={() => void resume()}>
        Resume
      </Button>
      <Button variant="ghost" onClick={() => dismissBulkRun(run)}>
        Dismiss
      </Button>
    </div>
  )
}
