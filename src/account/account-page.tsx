import { LogOut } from 'lucide-react'
import { useState } from 'react'
import { must } from '#model/base/refusal.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { getRoomState, hasPendingCommands } from '#rooms/room-state-store.ts'
import { confirmContextChange } from '#shell/drafts/context-guard.ts'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { homePath } from '#shell/links/app-paths.ts'
import { SiteFrame } from '#site/site-frame.tsx'
import { forgetAccountSeats } from '#storage/device/room/device-copies.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AccountRecovery } from './account-recovery.tsx'
import { RecoveryKeyPanel } from './recovery-key-panel.tsx'
import { SavedCampaigns } from './saved-campaigns.tsx'
import { SignInCard } from './sign-in-card.tsx'
import { useAccount } from './use-account.ts'

/** Sign-in and sign-up; and for who is signed in, what the account keeps. */
export function AccountPage() {
  const account = useAccount()
  const { library, loading, busy, error, status, run } = account
  const [email, setEmail] = useState('')
  const [recoveryKey, setRecoveryKey] = useState('')
  const user = library?.user
  // Until campaigns can be shared, nothing here promises it.
  const hasRooms = useShellSlots().hasScreen('/share')

  async function signOut() {
    if (!(await confirmContextChange())) return
    must(!hasPendingCommands(), 'Submit or resolve your pending campaign actions before signing out.')
    const room = getRoomState().joined ? await loadRoomTools() : undefined
    await accountRequest('auth/sign-out', {})
    await room?.disconnectRoom(true)
    forgetAccountSeats()
    account.forget()
    setRecoveryKey('')
    account.showStatus('Signed out. Your device campaign copies remain on this device.')
  }

  return (
    <SiteFrame>
      <div className="mx-auto grid max-w-5xl gap-8 px-4 pt-8">
        <header className="grid gap-2">
          <p className="caps hint">CAMPAIGNS &amp; CHARACTERS</p>
          <h1 className="title">{user ? 'My account' : 'Your Coinreckoner account'}</h1>
          {user ? (
            <p>
              Signed in as <strong data-testid="account-name">{user.name}</strong>.
              {hasRooms && ' Your campaigns, recovery copies and characters.'}
            </p>
          ) : (
            <p>
              {hasRooms &&
                'Sign in to return to your campaigns across devices. Guests join with a current invitation. '}
              Offline campaigns belong to their signed-in DM.
            </p>
          )}
          {user && (
            <p className="flex flex-wrap gap-2">
              <AppLink href={homePath} className={buttonClass()}>
                Continue on this device
              </AppLink>
              <Button variant="ghost" disabled={busy} onClick={() => void run(signOut)}>
                <LogOut className="ico" aria-hidden />
                Sign out
              </Button>
            </p>
          )}
        </header>

        {user && error && (
          <div className="banner banner--danger">
            <ErrorLine>{error}</ErrorLine>
            <Button variant="secondary" disabled={busy} onClick={() => void run(account.reload)}>
              Refresh campaign list
            </Button>
          </div>
        )}
        <p role="status" className="empty:hidden">
          {status || (loading && 'Opening your library…')}
        </p>
        {recoveryKey && (
          <RecoveryKeyPanel
            recoveryKey={recoveryKey}
            email={user?.email ?? email}
            account={account}
            onSaved={() => setRecoveryKey('')}
          />
        )}
        {library && (
          <>
            {library.notices.map(({ created_at, reason }) => (
              <p key={created_at}>
                Staff warning ({new Date(created_at).toLocaleDateString()}): {reason}
              </p>
            ))}
            {hasRooms && <SavedCampaigns library={library} account={account} />}
            <section id="account-characters" className="flex flex-wrap items-center justify-between gap-x-6 gap-y-3">
              <div className="min-w-0 flex-[1_1_18rem]">
                <h2 className="heading">Interactive character sheets</h2>
                <p className="hint">
                  Create a full character, assign a campaign, track HP and spells, and roll with your party.
                </p>
              </div>
              <AppLink href="/characters" className={buttonClass('secondary')}>
                Open character sheets & rolls
              </AppLink>
            </section>
            <AccountRecovery library={library} account={account} onKey={setRecoveryKey} />
          </>
        )}
        {!library && !loading && (
          <div className="grid gap-10 md:grid-cols-[3fr_2fr]">
            <SignInCard account={account} email={email} onEmail={setEmail} onKey={setRecoveryKey} />
            {hasRooms && (
              <aside className="grid content-start gap-3 md:border-l md:border-line md:pl-10">
                <h2 className="heading">
                  Same party.
                  <br />
                  Less getting set up.
                </h2>
                <p className="hint">
                  Save your place in shared campaigns. Keep private cloud backups. Reuse character profiles without
                  carrying money between worlds.
                </p>
                <p className="hint">
                  Signing in does not upload any campaign automatically. Your PDFs stay on your device.
                </p>
                <AppLink href="/share" className="link">
                  Join a session as guest <span className="arrow">→</span>
                </AppLink>
              </aside>
            )}
          </div>
        )}
      </div>
    </SiteFrame>
  )
}
