/*
 * Lets the user add an optional note and download an error report. The note lives in local state
 * and is handed over at the press of the button, with reportFailure telling of anything that
 * throws.
 */
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { downloadDiagnostics } from '#platform/diagnostics.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

/** What this device noted of its errors, as a file for whoever helps. */
export function DiagnosticsPanel() {
  const [note, setNote] = useState('')
  const download = () =>
    reportFailure(async () => {
      // A falsy result means no file came of it: the note stays in the field and no success is
      // announced.
      if (!(await downloadDiagnostics(note))) return
      setNote('')
      toast.success('Diagnostic report downloaded.')
    }, 'Download failed.')
  return (
    <div className="grid justify-items-start gap-3">
      <p className="small hint">
        Download an error report to this device and share it manually if you need help. Reports are not sent
        automatically.
      </p>
      <TextInput aria-label="Bug note" placeholder="Describe the issue (optional)" value={note} onChange={setNote} />
      <Button variant="secondary" onClick={() => void download()}>
        Download diagnostic report
      </Button>
    </div>
  )
}
