import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import type { Account } from './use-account.ts'

interface AccountRecoveryProps {
  library: AccountLibrary
  account: Account
  onKey: (key: string) => void
}

/** Makes the key that stands in for a forgotten password. */
export function AccountRecovery({ library, account, onKey }: AccountRecoveryProps) {
  const { hasRecoveryKey, user } = library

  async function makeKey() {
    if (hasRecoveryKey && !window.confirm('Replace your current recovery key?\n\nThe old key will stop working.'))
      return
    const { key } = await accountRequest('recovery-key', {})
    onKey(key)
    await account.reload()
    window.scrollTo({ top: 0, behavior: 'smooth' })
  }

  return (
    <section id="account-recovery" className="grid gap-3">
      <h2 className="text-xl">Account recovery</h2>
      <p>
        {hasRecoveryKey
          ? 'A recovery key is set. Keep it outside the app.'
          : 'Save a recovery key now so you can recover a forgotten password.'}{' '}
        Generating another invalidates the old key. Email reset is not enabled.
      </p>
      <p>
        <small>
          Signed in as {user.email}. Signing out keeps device copies, while removing account-resumed connections from
          this device.
        </small>
      </p>
      <button type="button" disabled={account.busy} onClick={() => void account.run(makeKey)}>
        {hasRecoveryKey ? 'Replace recovery key' : 'Create recovery key'}
      </button>
    </section>
  )
}
