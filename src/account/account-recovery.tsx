/*
 * Tells whether the account has a recovery key and lets its holder create or replace one. The
 * button runs makeKey through account.run: it asks first where a key exists, requests a new one,
 * hands that to the parent through onKey and then refreshes the account. The key isn't kept or
 * shown here, so the parent's onKey is the one place it goes.
 */
import { ShieldCheck } from 'lucide-react'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import './account-part.css'
import { explainLostAnswer, showChange } from './lost-answer.ts'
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
    // Without a key there is nothing to invalidate, so the question is skipped. With one, a
    // refusal ends makeKey before any request, and the old key stays as it is.
    const isSure =
      !hasRecoveryKey ||
      (await askConfirm({
        title: 'Replace your current recovery key?',
        body: 'The old key will stop working.',
        tone: 'danger',
        copy: null,
        confirmLabel: 'Replace recovery key',
      }))
    if (!isSure) return
    // The two wordings differ because a lost answer means different things: a key that was set may
    // already have been replaced, while somebody without one has lost nothing.
    const { key } = await explainLostAnswer(
      accountRequest('recovery-key', {}),
      hasRecoveryKey
        ? 'No new key arrived, and the old one may have stopped working. Replace it again when you are online.'
        : 'No key arrived. Create it again when you are online.',
    )
    // The key goes to the parent before the refresh, so that a slow or failing refresh can't hold
    // it back.
    onKey(key)
    await showChange(account.refresh())
    window.scrollTo({ top: 0, behavior: 'smooth' })
  }

  return (
    <section id="account-recovery" className="account-part">
      <h2 className="heading flex items-center gap-2">
        <ShieldCheck className="ico" aria-hidden />
        Account recovery
      </h2>
      <div className="grid justify-items-start gap-3">
        <p>
          {hasRecoveryKey
            ? 'A recovery key is set. Keep it outside the app.'
            : 'Save a recovery key now so you can recover a forgotten password.'}{' '}
          Generating another invalidates the old key. Email reset is not enabled.
        </p>
        <p>
          Does somebody know your password, or have you lost a device? Sign out, choose “Forgot your password?” and set
          a new one with the key. That signs you out everywhere.
        </p>
        <p className="small hint">
          Signed in as {user.email}. Signing out keeps device copies, while removing account-resumed connections from
          this device.
        </p>{' '}
        <p className="small hint">
          Want to have your account deleted?{' '}
          <AppLink href="/privacy#deleting" className="underline">
            How that goes
          </AppLink>
        </p>
        <Button variant="secondary" disabled={account.busy} onClick={() => void account.run(makeKey)}>
          {hasRecoveryKey ? 'Replace recovery key' : 'Create recovery key'}
        </Button>
      </div>
    </section>
  )
}
