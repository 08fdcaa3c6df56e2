/*
 * Lets the campaign password be set, changed or removed, and switches the protection of saves. The
 * panel owns the lock: it reads it once on mount and picks the form by it, and the forms report
 * each new lock back through onLock. Both forms build on usePasswordForm, which holds the typed
 * texts and clears them after a success. Protection of saves goes round that, since it needs no
 * typed password.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import {
  changeCampaignPassword,
  protectSaves,
  removeCampaignPassword,
  renewCampaignPassword,
  setCampaignPassword,
} from '#ledger/backups/campaign-password.ts'
import { reportFailure } from '#ledger/run.ts'
import { useRoleChange } from '#shell/role/use-role-change.ts'
import { useAction } from '#shell/use-action.ts'
import { hasProvedOwnership, subscribeVerifiedAccount } from '#storage/device/whose.ts'
import { readSeatLock, type SeatLock } from '#storage/lock/seat-lock.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { PasswordField } from '#ui/controls/password-field.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SettingsPart } from './settings-part.tsx'

/** One password for acting as the DM on another device and, if wanted, for the campaign's saves. */
export function CampaignPasswordPanel() {
  // Three states: undefined while reading, null for no password, otherwise the lock. Testing for
  // falsy alone would show the form for a new password during loading.
  const [lock, setLock] = useState<SeatLock | null>()
  // Becomes true only when a password is set during this visit, not when a lock is read from
  // storage, so merely opening the settings doesn't pull the focus here.
  const [isNew, setNew] = useState(false)
  useEffect(() => {
    // A failed read ends as null too, so the loading line doesn't stay for good.
    readSeatLock().then(setLock, () => setLock(null))
  }, [])
  return (
    <SettingsPart
      title="Password"
      hint="One password for the dungeon master switch and, if you turn it on, for saves."
      anchorId="password"
    >
      {lock === undefined && <p role="status">Loading…</p>}
      {lock === null && (
        <NewPassword
          onLock={(made) => {
            // React applies both changes in one render, so RoleChange mounts with isNext already
            // true. That matters because autoFocus works only on mounting.
            setLock(made)
            setNew(true)
          }}
        />
      )}
      {lock && (
        <>
          <RoleChange isNext={isNew} />
          <KnownPassword lock={lock} onLock={setLock} />
        </>
      )}
    </SettingsPart>
  )
}

/** Most set a password because they were asked for one when they wanted to hand over the device. */
function RoleChange({ isNext }: { isNext: boolean }) {
  const { changeRole, dialog } = useRoleChange()
  return (
    <div className="settings-deed">
      <p className="small">
        A password is saved with this campaign. Switching to dungeon master asks for it. Switching to player asks you to
        confirm. Shared modes block both.
      </p>
      <Button
        variant={isNext ? 'primary' : 'secondary'}
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the button that had the focus has just made room for this
        autoFocus={isNext}
        onClick={changeRole}
      >
        Change device role
      </Button>
      {dialog}
    </div>
  )
}

const noTexts = { current: '', password: '', confirmation: '' }
/**
 * Taken from the empty form, so a field can be made only for one of these three keys.
 */
type Texts = typeof noTexts

/** The typed passwords, and what became of the last attempt to use them. */
function usePasswordForm() {
  const [texts, setTexts] = useState(noTexts)
  const { isBusy, fault, carryOut } = useAction()
  // Runs one deed with the texts as typed and leaves busy state and fault to useAction. The second
  // argument is the message that goes with a failure.
  const attempt = (run: (texts: Texts) => Promise<void>, otherwise: string) =>
    carryOut(async () => {
      await run(texts)
      // Reached only if run didn't throw: after a failure the texts stay, so one typing mistake
      // doesn't cost all the fields.
      setTexts(noTexts)
    }, otherwise)
  // A plain function that returns an element, to be called and not used as a tag. As a component
  // it would be a new type on each render, and React would remount the input and lose the focus at
  // every keystroke.
  const field = (label: string, key: keyof Texts): ReactNode => (
    <PasswordField
      label={label}
      value={texts[key]}
      onChange={(text) => setTexts((last) => ({ ...last, [key]: text }))}
    />
  )
  return { fault, isBusy, attempt, field }
}

interface PasswordProps {
  /**
   * Null reports that the campaign has no password any more.
   */
  onLock: (lock: SeatLock | null) => void
}

function NewPassword({ onLock }: PasswordProps) {
  const { fault, isBusy, attempt, field } = usePasswordForm()
  const submit = () =>
    attempt(async ({ password, confirmation }) => {
      // Both texts go along, as nothing here compares them. Passing the result up replaces this
      // form with the one for a known password; if the call throws, the form stays.
      onLock(await setCampaignPassword(password, confirmation))
      toast.success('Password saved with this campaign.')
    }, 'That password could not be saved.')
  return (
    <Form className="grid gap-3" onSend={submit}>
      <p className="small hint">
        This campaign has no password. Set one here. It is kept with the save. A player must enter it to become the
        dungeon master.
      </p>
      <div className="settings-fields">
        {field('Password', 'password')}
        {field('Confirm password', 'confirmation')}
      </div>
      <ErrorLine>{fault}</ErrorLine>
      <Button type="submit" disabled={isBusy} className="justify-self-start">
        Save password
      </Button>
    </Form>
  )
}

function KnownPassword({ lock, onLock }: PasswordProps & { lock: SeatLock }) {
  const { fault, isBusy, attempt, field } = usePasswordForm()
  // Subscribed, so the hint and the rule for an empty current password change as soon as the
  // account's state does, without reopening the settings.
  const isProved = useSyncExternalStore(subscribeVerifiedAccount, hasProvedOwnership)
  const submit = () =>
    attempt(async ({ current, password, confirmation }) => {
      // Both parts are needed. With proof and an empty field the password is renewed without the
      // old one; with proof and a typed one it is an ordinary change. Without proof an empty field
      // also goes the ordinary way, as an empty current password.
      const isForgotten = isProved && current === ''
      onLock(
        isForgotten
          ? await renewCampaignPassword(lock, password, confirmation)
          : await changeCampaignPassword(lock, current, password, confirmation),
      )
      toast.success(
        isForgotten
          ? 'Password changed. Saves that the old one locked still ask for that.'
          : 'Password changed. Locked saves use the new one.',
      )
    }, 'That password could not be changed.')
  // Uses only the current password; anything in the two other fields is ignored, and cleared along
  // with it on success. It shares attempt with the change, so one disables the buttons of both.
  const remove = () =>
    attempt(async ({ current }) => {
      await removeCampaignPassword(lock, current)
      // Brings the form for a new password back in place of this one.
      onLock(null)
      toast.success('Password removed.')
    }, 'That password could not be removed.')
  // Goes through reportFailure instead of attempt, so flipping the switch leaves half-typed
  // passwords alone and doesn't disable the buttons.
  const protect = (isOn: boolean) =>
    reportFailure(async () => {
      // The switch shows lock.protectSaves, so it moves only when the new lock arrives; after a
      // failure it stays where it was. Later calls take the lock as their starting point, so the
      // returned one has to replace the old.
      onLock(await protectSaves(lock, isOn))
      toast.success(isOn ? 'Saves ask for this password.' : 'Saves are not password protected.')
    }, 'That setting could not be saved.')
  return (
    <Form className="grid gap-3" onSend={submit}>
      <SwitchRow
        label="Protect saves"
        hint="Save, load, import, and export ask for this same password. The file itself is locked."
        checked={lock.protectSaves}
        onChange={(isOn) => void protect(isOn)}
      />
      <div className="settings-fields">
        {field('Current password', 'current')}
        {field('New password', 'password')}
        {field('Confirm new password', 'confirmation')}
      </div>
      <p className="small hint">
        {isProved
          ? 'Don’t know the current one? You have just signed in: leave it empty.'
          : 'Don’t know the current one? Sign out of My account and in again: then it isn’t asked for here.'}
      </p>
      <ErrorLine>{fault}</ErrorLine>
      <div className="flex flex-wrap gap-2">
        <Button type="submit" variant="secondary" disabled={isBusy}>
          Change password
        </Button>
        <Button variant="outline" disabled={isBusy} onClick={() => void remove()}>
          Remove password
        </Button>
      </div>
    </Form>
  )
}
