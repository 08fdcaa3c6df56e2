import { useState } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import type { CampaignAccess } from './check-campaign-access.ts'
import { claimDeviceCampaign, isClaimable, openOwnCampaign } from './claim-campaign.ts'

interface CampaignChooserProps {
  access: CampaignAccess
  onRetry: () => void
  /** The open campaign is the account's own now. */
  onOwn: () => void
}

/** Where somebody stands who may not see the device's open campaign. */
export function CampaignChooser({ access: { library, unchecked }, onRetry, onOwn }: CampaignChooserProps) {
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
    <main className="mx-auto grid max-w-2xl content-center gap-4 p-4">
      {library ? (
        <>
          <h1 className="text-3xl font-semibold">Choose your campaign</h1>
          <p>Your account owns your campaigns. Choose one to load its saved data.</p>
          {isClaimable(library.user.id) ? (
            <>
              <button type="button" onClick={() => take(claimDeviceCampaign, library.user.id)}>
                Claim this device’s existing DM campaign
              </button>
              <p>
                Existing device saves are preserved. Claiming enables offline DM play; start a room to save the shared
                campaign to your account.
              </p>
            </>
          ) : (
            <button type="button" onClick={() => take(openOwnCampaign, library.user.id)}>
              Open a campaign of your own on this device
            </button>
          )}
          <AppLink href="/account">My account and saved campaigns</AppLink>
        </>
      ) : (
        <>
          <h1 className="text-3xl font-semibold">Welcome to Coinreckoner</h1>
          <p>Create an account or sign in to proceed as a Dungeon Master in your own campaign</p>
          <AppLink href="/account">Create an account or sign in</AppLink>
          <AppLink href="/share">Join with a current session invitation</AppLink>
        </>
      )}
      {error && <p role="alert">{error}</p>}
      {unchecked && (
        <button type="button" onClick={onRetry}>
          Retry
        </button>
      )}
    </main>
  )
}
