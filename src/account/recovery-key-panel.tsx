import { ShieldCheck } from 'lucide-react'
import { downloadJson } from '#platform/save-file.ts'
import { Button } from '#ui/controls/button.tsx'
import type { Account } from './use-account.ts'

interface RecoveryKeyPanelProps {
  recoveryKey: string
  email: string
  account: Account
  onSaved: () => void
}

/** Shows a recovery key the only time that anybody sees it. */
export function RecoveryKeyPanel({ recoveryKey, email, account, onSaved }: RecoveryKeyPanelProps) {
  const save = () => downloadJson('Coinreckoner-account-recovery.json', { email, recoveryKey })
  return (
    <section aria-label="Recovery key" data-tone="paper" className="sheet grid gap-3">
      <h2 className="heading flex items-center gap-2">
        <ShieldCheck className="ico" aria-hidden />
        Keep this recovery key somewhere safe
      </h2>
      <p className="say">
        This key can reset your password. It replaces any previous key. Email reset is not enabled; save this key
        outside Coinreckoner.
      </p>
      <code className="border-y border-line py-3 font-mono text-lg wrap-anywhere">{recoveryKey}</code>
      <p className="flex flex-wrap gap-2">
        <Button disabled={account.busy} onClick={() => void account.run(save)}>
          Save recovery key
        </Button>
        <Button variant="secondary" onClick={onSaved}>
          I have saved it
        </Button>
      </p>
    </section>
  )
}
