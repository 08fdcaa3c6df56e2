/*
 * Draws the account page for four situations: signed in, signed out, session ended while the page
 * was open, and account out of reach. What useAccount returns decides which parts appear, and the
 * page itself holds little beyond the address typed in the form. A recovery key made in the form
 * or in a panel is written to the shownKey store and read back from there, so it is shown above
 * the tabs whichever part made it. The panels are fed by the present library or, after the session
 * ends, by the last one, which keeps them mounted but hidden beside the sign-in form.
 */
import { LogOut } from 'lucide-react'
import { useState } from 'react'
import { keptAddress } from '#contract/kept-address.ts'
import { wayOutOfRoom } from '#storage/state/room-link.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { formatDay } from '#platform/format-moment.ts'
import { useStored } from '#platform/store.ts'
import library from '#shell/scenery/drawings/ancient-library.svg?no-inline'
import town from '#shell/scenery/drawings/village-square.svg?no-inline'
import { TextLink } from '#shell/links/text-link.tsx'
import { SiteFrame } from '#site/site-frame.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Tabs } from '#ui/menus/tabs.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AccountPanels } from './account-panels.tsx'
import { accountTabs, accountTabsForRole } from './account-tabs.ts'
import './account.css'
import { RecoveryKeyPanel } from './recovery-key-panel.tsx'
import { shownKey } from './shown-key.ts'
import { SignedOut } from './signed-out.tsx'
import { signOutAccount } from './sign-out.ts'
import { useAccount } from './use-account.ts'

/** Sign-in and sign-up; and for who is signed in, what the account keeps. */
export function AccountPage() {
  // left holds the library of a session that has ended, and isUnreached means that no library came
  // although the user is still signed in. The two lead to different endings of the page: the
  // sign-in form for the first, a retry notice without a form for the second.
  const { account, left, isUnreached, tab, showPlace } = useAccount()
  // Renamed to kept because library is already the name of the drawing imported above.
  const { library: kept, loading, busy, error, status, run } = account
  // Undefined means that nothing has been typed, which is different from a field that was cleared.
  // It is also what ends the reset during render below: once the value is undefined, the condition
  // fails and React does not render again.
  const [typedEmail, setEmail] = useState<string>()
  // This role is the one in the room, not user.role of the account. It serves only the error
  // banner, where a DM who has joined a room is offered the way out. That case is recognised by
  // the opening words of the error, so rewording that message must be matched there.
  const { joined, role } = useRoomState()
  // The record outlives a single render and is shared with whatever else uses the store, so it is
  // checked against the user before use. Nothing of it shows while loading, since it is not yet
  // known whose session this is.
  const made = useStored(shownKey)
  const user = kept?.user
  // Whoever signs out on a shared device leaves no address in the form.
  if (user && typedEmail !== undefined) setEmail(undefined)
  // Falling back to left keeps AccountPanels mounted when the session ends. Its key is the user's
  // id, so if the same user signs in again the panels go on with what was typed in them, while
  // another user gets fresh ones.
  const open = kept ?? left
  // What was typed wins, then the address of the ended session. Since ?? passes over only null and
  // undefined, a field the user has emptied stays empty and the old address doesn't come back.
  const email = typedEmail ?? left?.user.email ?? ''
  // Somebody else may have signed in since it was made.
  const ownKey = !loading && (!user || (made && user.email === keptAddress(made.email))) ? made : undefined
  // Being saved plays no part here: onSaved only adds isSaved to the record, and the key stays on
  // view until onClose clears the store.
  const newKey = ownKey?.key ? ownKey : undefined
  // On sign-up there is no user yet, so the address in the form is stored with the key. After
  // sign-in that address, passed through keptAddress, must equal user.email or the key is not
  // shown. No isSaved is given, and the panel reads a missing one as false.
  const showKey = (key: string) => shownKey.write({ key, email: user?.email ?? email })

  async function signOut() {
    const isOut = await signOutAccount(account.forget)
    // Set only after a sign-out that succeeded. In the status line this text comes before the one
    // for an ended session, so someone who signed out on purpose isn't told that they have been
    // signed out.
    if (isOut) account.showStatus('Signed out. Your device campaign copies remain on this device.')
  }

  // Built once because it has two possible places: in the scenery, or below the recovery key while
  // one is shown. Only one is used at a time. Moving between them mounts Tabs anew, which loses no
  // choice because the current tab comes from useAccount.
  const tabs = user && (
    <Tabs
      label="Account sections"
      prefix="account"
      tabs={accountTabsForRole(user.role).map((id) => ({ id, label: accountTabs[id].label }))}
      current={tab}
      onChange={account.selectTab}
    />
  )
  // The status is cleared in the capture phase, before the submitted form's own handler runs, so a
  // message set by that handler is not wiped out.
  return (
    <SiteFrame>
      {/* What stands there about the last thing done isn’t true for the next. */}
      <div className="account" onSubmitCapture={() => account.showStatus('')}>
        <header className="account-head">
          <div className="account-words">
            <p className="caps hint">CAMPAIGNS &amp; CHARACTERS</p>
            <h1 className="title">{user || isUnreached ? 'My account' : 'Your Coinreckoner account'}</h1>
            {user ? (
              <p>
                Signed in as <strong data-testid="account-name">{user.name}</strong>. Your campaigns, recovery copies
                and characters.
              </p>
            ) : isUnreached ? null : (
              <p>
                Sign in to return to your campaigns across devices. Guests join with a current invitation. Offline
                campaigns belong to their signed-in DM.
              </p>
            )}
          </div>
          {user && (
            <Button variant="ghost" disabled={busy} onClick={() => void run(signOut)}>
              <LogOut className="ico" aria-hidden />
              Sign out
            </Button>
          )}
        </header>

        <div className="account-messages">
          {user && error && (
            <div className="banner banner--danger">
              <ErrorLine>{error}</ErrorLine>
              {joined && role === 'dm' && error.startsWith('Open a local DM campaign') && (
                <p>
                  {wayOutOfRoom()} <TextLink href="/share?tab=room">Open Multiplayer</TextLink>
                </p>
              )}
              <Button variant="secondary" disabled={busy} onClick={() => void run(account.reload)}>
                Refresh campaign list
              </Button>
            </div>
          )}
          {/* Screen readers tell what changes in a place that was there before. */}
          <div role="status">
            <p className="banner empty:hidden">
              {status ||
                (loading && 'Opening your library…') ||
                (left && 'You have been signed out. Sign in again: whatever you were typing is kept.')}
            </p>
          </div>
        </div>

        <div className="account-ground">
          <svg className="account-scene" viewBox="0 0 1200 200" preserveAspectRatio="xMaxYMax slice" aria-hidden>
            <use href={`${user ? library : town}#scene`} />
          </svg>
          {!newKey && tabs}
        </div>
        {newKey && (
          <>
            <RecoveryKeyPanel
              recoveryKey={newKey.key}
              email={user?.email ?? newKey.email}
              isSaved={newKey.isSaved ?? false}
              account={account}
              onSaved={() => shownKey.write({ ...newKey, isSaved: true })}
              onClose={() => shownKey.write(undefined)}
            />
            <div className="account-ground">{tabs}</div>
          </>
        )}
        {user && ownKey?.key === '' && (
          <div role="status" className="account-notice banner">
            <p>
              This page was closed before your recovery key was saved. Without the key, nobody can let you in again once
              you forget your password. <TextLink href="/account#account-recovery">Make a new one</TextLink>
            </p>
            <Button variant="secondary" onClick={() => shownKey.write(undefined)}>
              I have saved it
            </Button>
          </div>
        )}
        {kept?.notices.map(({ created_at, reason }) => (
          <p key={created_at} role="status" className="account-notice banner">
            Staff warning ({formatDay(created_at)}): {reason}
          </p>
        ))}
        {open && (
          <AccountPanels
            key={open.user.id}
            library={open}
            account={account}
            tab={left ? undefined : tab}
            onShown={showPlace}
            onKey={showKey}
          />
        )}
        {isUnreached && (
          <section className="account-notice banner">
            <ErrorLine>{error}</ErrorLine>
            <p>
              You’re still signed in. The campaigns on this device go on without a connection; you find them in{' '}
              <TextLink href="/settings#campaign">Settings</TextLink>.
            </p>
            <Button variant="secondary" disabled={busy} onClick={() => void run(account.reload)}>
              Try again
            </Button>
          </section>
        )}
        {!kept && !loading && !isUnreached && (
          <SignedOut account={account} email={email} onEmail={setEmail} onKey={showKey} returning={left?.user.id} />
        )}
      </div>
    </SiteFrame>
  )
}
