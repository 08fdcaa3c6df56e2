/*
 * Offers the ledger as a CSV file for this seat. The code that builds it is imported on the click,
 * inside the action, so a failed import is told with the same words as a failed download.
 */
import { Download } from 'lucide-react'
import { toast } from '#platform/toasts.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { countOf } from '#model/base/text.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import './records.css'

/** Downloads the whole money history, as far as this seat may see it. */
export function LedgerCsvButton({ seat }: { seat: ViewerIdentity }) {
  const { joined } = useRoomLink()
  const { isBusy, report } = useAction()
  // Success is told only if a file was saved; otherwise nothing is said here. A player's message
  // adds that the history is that of their characters.
  async function download() {
    await report(async () => {
      const { downloadLedgerCsv } = await import('#ledger/archives/download-ledger-csv.ts')
      const { saved, count } = await downloadLedgerCsv(seat, joined)
      const whose = seat.role === 'dm' ? '' : " (your characters' history)"
      if (saved) toast.success(`Downloaded ${countOf(count, 'record')} as CSV${whose}.`)
    }, 'The CSV could not be built. Nothing was downloaded.')
  }
  // Disabled while busy, so a second click can't start another file.
  return (
    <Button variant="secondary" className="as-icon" disabled={isBusy} onClick={() => void download()}>
      <Download className="ico" aria-hidden />
      <span>{isBusy ? 'Preparing CSV…' : 'Download CSV'}</span>
    </Button>
  )
}
