import { downloadJson } from '#platform/save-file.ts'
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
    <section aria-label="Recovery key" className="grid gap-3 border p-4">
      <h2 className="text-xl">Keep this recovery key somewhere safe</h2>
      <p>
        This key can reset your password. It replaces any previous key. Email reset is not enabled; save this key
        outside Coinreckoner.
      </p>
      <code className="break-all">{recoveryKey}</code>
      <p className="flex flex-wrap gap-4">
        <button type="button" disabled={account.busy} onClick={() => void account.run(save)}>
          Save recovery key
        </button>
        <button type="button" onClick={onSaved}>
          I have saved it
        </button>
      </p>
    </section>
  )
}
