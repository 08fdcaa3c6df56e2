import { Copy } from 'lucide-react'
import { useState } from 'react'
import { copyText } from '#platform/copy-text.ts'
import { Button } from '#ui/controls/button.tsx'

interface CopyDiagnosticsButtonProps {
  /** Written when the button is pressed: it holds that time. */
  text: () => string
  /** The component's name, for who doesn't see where the button stands. */
  label: string
}

export function CopyDiagnosticsButton({ text, label }: CopyDiagnosticsButtonProps) {
  const [status, setStatus] = useState('')
  async function copy() {
    setStatus('')
    try {
      await copyText(text())
      setStatus('Copied a summary without emails, tokens or join codes.')
    } catch {
      setStatus('Copy was blocked by the browser. Select the text above instead.')
    }
  }
  return (
    <div className="monitor-copy">
      <Button variant="secondary" aria-label={`Copy diagnostics: ${label}`} onClick={() => void copy()}>
        <Copy className="ico" aria-hidden />
        Copy diagnostics
      </Button>
      <span role="status" className="small hint">
        {status}
      </span>
    </div>
  )
}
