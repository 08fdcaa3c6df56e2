/*
 * Offers three resets of growing reach: price modifiers alone, the device's preferences, or the
 * whole campaign together with the preferences. The full reset has to pass the room check and the
 * user's confirmation before it touches anything, and its failures are reported through
 * `reportFailure`.
 */
import { toast } from '#platform/toasts.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { reportFailure } from '#ledger/run.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { assertOutsideRoom } from '#storage/state/room-link.ts'
import { Button } from '#ui/controls/button.tsx'
import { askToLoseCampaign } from '../campaigns/ask-to-lose-campaign.ts'
import { ResetPriceModifiers } from './economy/reset-price-modifiers.tsx'

export function StartOverSettings() {
  const { resetAll } = useLedgerActions()
  const { resetPrefs } = usePreferences()
  const resetCampaign = async () => {
    const question = {
      title: 'Reset everything?',
      body: "This campaign's shops, accounts, ledger, catalog, names, and imported PDFs are deleted. Other campaigns are not changed. Display settings and this campaign's price modifiers return to their defaults.",
      confirmLabel: 'Reset everything',
    }
    // Checked before the question, so nobody is asked to confirm a reset that can't go ahead
    // inside a room.
    assertOutsideRoom()
    // Declining ends here, with campaign and preferences unchanged.
    if (!(await askToLoseCampaign(getActiveCampaign(), question))) return
    // The campaign goes first and is awaited: if this fails, the preferences stay as they are and
    // the success message is never shown.
    await resetAll()
    resetPrefs()
    toast.success('This campaign was reset to the starter data.')
  }
  return (
    <div className="grid justify-items-start gap-4">
      <ResetPriceModifiers />
      <Button
        variant="secondary"
        onClick={() => {
          // This touches preferences only, so it runs at once, without a question or a room check.
          resetPrefs()
          toast.success('Shop defaults, reading options, and colors were reset. Price modifiers were not changed.')
        }}
      >
        Reset shop, reading, and colors
      </Button>
      <p className="small hint">
        Returns this campaign to the starter data: the sample shop, the sample accounts, the starter item list, and the
        default price modifiers. Other campaigns are not changed. Display settings return to their defaults.
      </p>
      <Button variant="danger" onClick={() => void reportFailure(resetCampaign, 'This campaign could not be reset.')}>
        Reset everything
      </Button>
    </div>
  )
}
