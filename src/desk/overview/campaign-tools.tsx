/*
 * Gathers the seldom used settings of a campaign, for the player's page and the DM's Desk alike.
 * Display options and the campaign manager are there for both roles; a player gets links to
 * Multiplayer where the DM gets the backup buttons. Those buttons run through one shared action
 * state, which keeps them from overlapping and reports what fails.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { assertOutsideRoom } from '#storage/state/room-link.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { askToLoseCampaign } from '../campaigns/ask-to-lose-campaign.ts'
import { CampaignManager } from '../campaigns/campaign-manager.tsx'

/** What is set up seldom: how money is shown, copies of the campaign, and which one is open. */
export function CampaignTools() {
  const isDm = useSeat().role === 'dm'
  const { setPrefs } = usePreferences()
  return (
    <div className="grid gap-4">
      {!isDm && (
        <AppLink href="/share" className={buttonClass('primary', 'justify-self-start')}>
          Open Multiplayer — host or join a room
        </AppLink>
      )}
      <SwitchRow
        label="Show dollars"
        hint="An estimated modern dollar equivalent (≈ $) beside the coins."
        checked={useShowDollars()}
        onChange={(showDollars) => setPrefs({ showDollars })}
      />
      <div className="flex flex-wrap items-center gap-2">
        <AppLink href="/settings" className={buttonClass('secondary')}>
          Settings
        </AppLink>
        {isDm ? (
          <CampaignCopies />
        ) : (
          <AppLink href="/share" className={buttonClass('secondary')}>
            Multiplayer
          </AppLink>
        )}
      </div>
      <CampaignManager />
    </div>
  )
}

function CampaignCopies() {
  const { download, restoreFile } = useLedgerActions()
  // One state for both buttons: while a download is under way, restoring is disabled too, and the
  // other way round.
  const { isBusy, report } = useAction()
  // The steps go from refusing to asking to writing. The room check comes before the question, so
  // nobody confirms a replacement that can't happen. As this function is async, what the check
  // throws becomes a rejection, which reaches `report` like any other failure.
  const restore = async (file: File) => {
    assertOutsideRoom()
    // The active campaign is looked up when a file is chosen, not when the buttons are drawn, so
    // the question concerns the campaign open at that moment.
    const isSure = await askToLoseCampaign(getActiveCampaign(), {
      title: 'Replace this campaign?',
      body: `${file.name} replaces the open campaign in this browser on this device.\n\nAs long as there is room, what it replaces stays under “Settings → Device backups”.`,
      confirmLabel: 'Restore',
      isKept: true,
    })
    // The file is not handed on before this point; declining the question leaves the campaign as
    // it is and ends without an error.
    if (isSure) await restoreFile(file)
  }
  return (
    <>
      <Button variant="secondary" disabled={isBusy} onClick={() => void report(download, 'Could not export backup.')}>
        Download copy
      </Button>
      <FileButton
        label="Copy to restore"
        accept="application/json,.json"
        disabled={isBusy}
        onChoose={(file) => void report(() => restore(file), 'That copy could not be restored.')}
      >
        Restore a copy
      </FileButton>
    </>
  )
}
