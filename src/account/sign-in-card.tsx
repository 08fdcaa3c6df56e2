/*
 * Signs in, creates an account or resets a password with a recovery key, all through one form
 * whose mode decides the fields and the request. Submitting first settles the human check, then
 * runs the matching request inside the account's run. Signing up goes on to fetch a recovery key
 * and offers to bring along guest seats. If the server reports a restricted account, the card also
 * offers to back up the campaigns that account has on this device.
 */
import { useLocation } from '@tanstack/react-router'
import { ArrowRight } from 'lucide-react'
import { useRef, useState } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import { AccountError, accountRequest, humanCheckedAccountRequest } from '#rooms/account-service/account-request.ts'
import { deviceProofs, hadAccount, keepDeviceProof } from '#rooms/account-service/device-proofs.ts'
import { askIfOwn, listGuestSeats, saveGuestSeat } from '#rooms/guest-seats.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { HumanCheck, type HumanCheckHandle } from './human-check.tsx'
import { explainLostAnswer } from './lost-answer.ts'
import type { Account } from './use-account.ts'

/** Few ever need it. */
const RestrictedCampaigns = lazyPart(async () => (await import('./restricted-campaigns.tsx')).RestrictedCampaigns, '')

/**
 * Besides the fields and texts, this sets the action of the human check and its React key, so
 * every change of mode mounts a fresh check.
 */
type Mode = 'signin' | 'signup' | 'recover'

const texts: Record<Mode, { heading: string; submit: string }> = {
  signin: { heading: 'Good to see you again', submit: 'Sign in' },
  signup: { heading: 'A home for your adventures', submit: 'Create account' },
  recover: { heading: 'Recover your account', submit: 'Reset password' },
}

/**
 * Recovery is no segment: it is reached through the text button at the bottom, and while it is on,
 * neither segment matches the value.
 */
const modes = (['signin', 'signup'] as const).map((value) => ({ value, label: texts[value].submit }))

export interface SignInCardProps {
  account: Account
  email: string
  onEmail: (email: string) => void
  /** A new recovery key, to be shown once. */
  onKey: (key: string) => void
  /** The account whose session has ended while somebody was here. */
  returning: string | undefined
}

export function SignInCard({ account, email, onEmail, onKey, returning }: SignInCardProps) {
  const { busy, error, run } = account
  // A new phone has seen no account yet, though its user is asked to sign in to one.
  const isAsked = useLocation({ select: ({ hash }) => hash === 'account-sign-in' })
  // Worked out once, at mount. Sign-up comes first only if nobody was sent here to sign in, no
  // session has just ended and this device has had no account.
  const [mode, setMode] = useState<Mode>(() =>
    isAsked || returning !== undefined || hadAccount() ? 'signin' : 'signup',
  )
  const [name, setName] = useState('')
  // Shared by all three modes. An existing password needs only one character to be sent, whereas a
  // new one needs 12.
  const [password, setPassword] = useState('')
  const [typedKey, setTypedKey] = useState('')
  // Set only by a failed attempt that names a restricted account; the backup buttons appear while
  // it has a value.
  const [restricted, setRestricted] = useState<string>()
  const humanCheck = useRef<HumanCheckHandle>(null)
  // Drops the error of the previous mode but keeps what was typed, so an email or password
  // survives switching between modes.
  const choose = (next: Mode) => {
    setMode(next)
    account.showError('')
  }

  // Changes the password without signing in. The old key is used up and a replacement goes to
  // onKey, after which the card turns to sign-in with the email still filled in and the key and
  // password cleared.
  async function recover(token?: string) {
    const { key, deviceProof } = await explainLostAnswer(
      humanCheckedAccountRequest('recover', { email, key: typedKey, password, deviceProofs: deviceProofs() }, token),
      'No answer arrived. Try again when you are online; if the key is refused then, sign in with the new password.',
    )
    keepDeviceProof(deviceProof)
    onKey(key)
    account.showStatus('Password changed. Save your replacement recovery key, then sign in.')
    setMode('signin')
    setTypedKey('')
    setPassword('')
  }

  // Serves both sign-up and sign-in. Only sign-in sends the device proofs along, but both keep the
  // one that comes back.
  async function signIn(token?: string) {
    const { deviceProof } =
      mode === 'signup'
        ? await humanCheckedAccountRequest('auth/sign-up/email', { email, password, name }, token)
        : await humanCheckedAccountRequest(
            'auth/sign-in/email',
            { email, password, deviceProofs: deviceProofs() },
            token,
          )
    keepDeviceProof(deviceProof)
    // Cleared as soon as the request has succeeded, before the later steps, which may still fail.
    setPassword('')
    try {
      if (mode === 'signup') {
        // Comes before the seats, so that trouble with a seat cannot cost the user the only
        // showing of the key.
        onKey((await accountRequest('recovery-key', {})).key)
        // Who signs in to an older account may only have borrowed the device: My account asks them.
        await takeSeatsAlong()
      }
    } finally {
      // The account is there, with or without its key.
      const { user } = await account.refresh()
      // Only the account whose session ended gets this message. Somebody who signs in to another
      // one is not told that their typing is still here.
      if (user.id === returning)
        account.showStatus('You are signed in again. What you were typing is still here, not saved yet.')
    }
  }

  function submit() {
    // Held in a const, so the reset at the end goes to the check that gave the token, even if
    // recovery has changed the mode and mounted another by then.
    const check = humanCheck.current
    const token = check?.token()
    // Stops before anything is sent. If the check isn't required, the request goes out without a
    // token.
    if (check?.required() && !token) account.showError('Complete the human check, then try again.')
    // A token counts once, whatever came of it.
    else
      void run(() =>
        (mode === 'recover' ? recover(token) : signIn(token)).catch(noteRestriction).finally(() => check?.reset()),
      )
  }

  // Rethrows in every case, so run still sees the failure; this only takes note on the way. Any
  // other failure clears an earlier note, so the backup offer doesn't outlive the account it was
  // for.
  function noteRestriction(fault: unknown): never {
    setRestricted(fault instanceof AccountError ? fault.restrictedAccount : undefined)
    throw fault
  }

  return (
    <section
      id="account-sign-in"
      data-tone="paper"
      className="sheet account-register"
      aria-labelledby="account-sign-in-title"
    >
      <SegmentedControl label="Sign in or create an account" value={mode} onChange={choose} options={modes} />
      <h2 id="account-sign-in-title" className="heading">
        {texts[mode].heading}
      </h2>
      <Form onSend={submit}>
        {mode === 'signup' && (
          <TextField
            required
            label="Display name"
            value={name}
            onChange={setName}
            maxLength={60}
            autoComplete="nickname"
          />
        )}
        <TextField
          required
          label="Email"
          type="email"
          value={email}
          onChange={onEmail}
          maxLength={254}
          // Else the text before the new password, which is the key, would be kept as its user name.
          autoComplete={mode === 'recover' ? 'username' : 'email'}
        />
        {mode === 'recover' && (
          <TextField required label="Recovery key" value={typedKey} onChange={setTypedKey} autoComplete="off" />
        )}
        <TextField
          required
          label={mode === 'recover' ? 'New password' : 'Password'}
          type="password"
          value={password}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- what had the focus has just made room for this
          autoFocus={returning !== undefined}
          onChange={setPassword}
          minLength={mode === 'signin' ? 1 : 12}
          maxLength={128}
          autoComplete={mode === 'signin' ? 'current-password' : 'new-password'}
        />
        {mode !== 'signin' && (
          <p className="small hint">
            Use at least 12 characters. A password manager can save your password and recovery key.
          </p>
        )}
        {mode === 'recover' && (
          <p className="small hint">
            No key? Make one in My account → Profile on a device that is still signed in. Otherwise, whoever runs this
            server can print one for you.
          </p>
        )}
        {mode === 'signup' && (
          <p className="small hint">
            See what an account stores and how to delete it in the{' '}
            {/* Whoever reads it comes back to what they typed. */}
            <AppLink href="/privacy" target="_blank" className="underline">
              privacy policy
            </AppLink>
            .
          </p>
        )}
        <HumanCheck key={mode} action={mode} ref={humanCheck} />
        <Button type="submit" disabled={busy} className="account-great">
          {busy ? 'Please wait…' : texts[mode].submit}
          {!busy && <ArrowRight className="ico" aria-hidden />}
        </Button>
      </Form>
      <ErrorLine>{error}</ErrorLine>
      {restricted !== undefined && <RestrictedCampaigns account={account} accountId={restricted} />}
      <TextButton onClick={() => choose(mode === 'recover' ? 'signin' : 'recover')}>
        {mode === 'recover' ? 'Back to sign in' : 'Forgot your password? Use a recovery key'}
      </TextButton>
    </section>
  )
}

/** Whoever plays at several tables takes one seat along from each. */
async function takeSeatsAlong(): Promise<void> {
  // Seats with the same player form one group; a seat without a player stands alone under its seat
  // id. The groups thus stand for different people who may have used this device.
  for (const seats of groupBy(listGuestSeats(), ({ player, seatId }) => player ?? seatId).values()) {
    // Keeps the first seat for each room: codes AAAA, BBBB, AAAA leave the first two.
    const own = seats.filter(({ code }, index) => seats.findIndex((seat) => seat.code === code) === index)
    // A no moves on to the next group. After a yes, that group's seats are saved one after another
    // and the search ends, so at most one player's seats join the account.
    if (!(await askIfOwn(own))) continue
    for (const seat of own) await saveGuestSeat(seat)
    return
  }
}
