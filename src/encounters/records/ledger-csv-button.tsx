import { Download } from 'lucide-react'
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { countOf } from '#model/base/text.ts'
import { failureText } from '#platform/failure-text.ts'
import { Button } from '#ui/controls/button.tsx'
import './records.css'

/** Downloads the whole money history, as far as this seat may see it. */
export function LedgerCsvButton({ seat }: { seat: ViewerIdentity }) {
  const { joined } = useRoomLink()
  const [isBusy, setBusy] = useState(false)
  async function download() {
    setBusy(true)
    try {
      const { downloadLedgerCsv } = await import('#ledger/archives/download-ledger-csv.ts')
      const { saved, count } = await downloadLedgerCsv(seat, joined)
      const whose = seat.role === 'dm' ? '' : " (your characters' history)"
      if (saved) toast.success(`Downloaded ${countOf(count, 'record')} as CSV${whose}.`)
    } catch (error) {
      toast.error(failureText(error, 'The CSV could not be built. Nothing was downloaded.'))
    } finally {
      setBusy(false)
    }
  }
  return (
    <Button variant="secondary" className="records-download" disabled={isBusy} onClick={() => void download()}>
      <Download className="ico" aria-hidden />
      <span>{isBusy ? 'Preparing CSV…' : 'Download CSV'}</span>
    </Button>
  )
}
