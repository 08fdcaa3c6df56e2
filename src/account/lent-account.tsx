/*
 * Offers a signed-in account its way out on the screen shown while the device is lent. The button
 * asks for confirmation, and a yes runs the sign-out through the shared action hook, whose busy
 * flag disables the button.
 */
import { askConfirm } from '#platform/dialogs.ts'
import { LentScreen } from '#shell/role/lent-notice.tsx'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { signOutAccount } from './sign-out.ts'

/** My account while a player has the device: a DM who forgot the campaign's password still gets out of it. */
export function LentAccount() {
  const { isBusy, report } = useAction()
  const signOut = async () => {
    const isSure = await askConfirm({
      title: 'Sign the dungeon master out?',
      body: 'The campaign closes on this device until its dungeon master signs in again. Nothing in it is lost.',
      confirmLabel: 'Sign out',
    })
    // Nothing has been changed before this point, so a no leaves the account and the campaign as
    // they were.
    if (!isSure) return
    await report(() => signOutAccount(() => {}), 'Please try again.')
  }
  return (
    <LentScreen>
      <p>
        Forgotten the campaign password? Sign out, then sign in with your account’s own password and go on as the DM:
        Settings let you set a new one. Until then the campaign stays with its player.
      </p>
      <Button variant="secondary" className="justify-self-start" disabled={isBusy} onClick={() => void signOut()}>
        Sign out
      </Button>
    </LentScreen>
  )
}
