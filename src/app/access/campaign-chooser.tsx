import { lazy, Suspense, useState } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { hasScreen } from '../has-screen.ts'
import type { CampaignAccess } from './check-campaign-access.ts'
import { claimDeviceCampaign, isClaimable, openOwnCampaign } from './claim-campaign.ts'

/** What reads backups is large, and few begin with one. */
const OpenBackupFile = lazy(async () => ({ default: (await import('./open-backup-file.tsx')).OpenBackupFile }))

interface CampaignChooserProps {
  access: CampaignAccess
  onRetry: () => void
  /** The open campaign is the account's own now. */
  onOwn: () => void
}

/** Where somebody stands who may not see the device's open campaign. */
export function CampaignChooser({ access: { library, unchecked, isNewDevice }, onRetry, onOwn }: CampaignChooserProps) {
  const [fault, setFault] = useState('')
  const error =
    fault || (unchecked ? 'Your account could not be checked. Reconnect and retry before opening a campaign.' : '')

  function take(action: (userId: string) => void, userId: string) {
    try {
      action(userId)
      onOwn()
    } catch (refusal) {
      setFault(refusal instanceof Error ? refusal.message : String(refusal))
    }
  }

  return (
    <main className="mx-auto grid min-h-dvh max-w-xl content-center justify-items-start gap-4 p-4">
      {library ? (
        <>
          <h1 className="title">Choose your campaign</h1>
          <p>Your account owns your campaigns. Choose one to load its saved data.</p>
          {isNewDevice && isClaimable(library.user.id) ? (
            <>
              <p>
                This device has no campaign yet. To go on with one from another device, save a backup there and open the
                file here.
              </p>
              <Button onClick={() => take(claimDeviceCampaign, library.user.id)}>Start a new campaign</Button>
              <Suspense>
                <OpenBackupFile claim={() => claimDeviceCampaign(library.user.id)} onOpen={onOwn} />
              </Suspense>
            </>
          ) : isClaimable(library.user.id) ? (
            <>
              <Button onClick={() => take(claimDeviceCampaign, library.user.id)}>
                Claim this device’s existing DM campaign
              </Button>
              <p className="small hint">
                Existing device saves are preserved. Claiming enables offline DM play; start a room to save the shared
                campaign to your account.
              </p>
            </>
          ) : (
            <Button onClick={() => take(openOwnCampaign, library.user.id)}>
              Open a campaign of your own on this device
            </Button>
          )}
          <AppLink href="/account" className="link">
            My account and saved campaigns
          </AppLink>
        </>
      ) : (
        <>
          <h1 className="title">Welcome to Coinreckoner</h1>
          <p>Create an account or sign in to proceed as a Dungeon Master in your own campaign</p>
          <AppLink href="/account" className={buttonClass()}>
            Create an account or sign in
          </AppLink>
          {hasScreen('/share') && (
            <AppLink href="/share" className={buttonClass('secondary')}>
              Join with a current session invitation
            </AppLink>
          )}
        </>
      )}
      <ErrorLine>{error}</ErrorLine>
      {unchecked && (
        <Button variant="secondary" onClick={onRetry}>
          Retry
        </Button>
      )}
    </main>
  )
}
