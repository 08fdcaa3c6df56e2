import { type ComponentProps, type ReactNode, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { useViewerIdentity } from '#ledger/use-viewer-identity.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { Button } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'

/** Few read a whole report. */
const SessionReportReader = lazyPart(async () => (await import('./session-report-reader.tsx')).SessionReportReader, '')

interface ReadReportProps extends Pick<ComponentProps<typeof Button>, 'variant'> {
  report: CampaignReport
  label?: ReactNode
  /** What was said comes before what was paid. */
  messagesFirst?: boolean
}

/** Opens what an evening left behind, as far as this seat may read it. */
export function ReadReport({
  report,
  label = 'Read session report',
  variant = 'secondary',
  messagesFirst = false,
}: ReadReportProps) {
  const seat = useViewerIdentity(useSeat())
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button variant={variant} aria-haspopup="dialog" onClick={() => setOpen(true)}>
        {label}
      </Button>
      {isOpen && <SessionReportReader open onOpenChange={setOpen} {...{ report, seat, messagesFirst }} />}
    </>
  )
}
