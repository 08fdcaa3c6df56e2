import { useState } from 'react'
import { useActiveCampaign } from '#ledger/use-campaign-name.ts'
import { removedElsewhere } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { Button } from '#ui/controls/button.tsx'
import { useShellSlots } from './shell-slots.ts'

/** What is written on the screen can still be copied, but there is no campaign any more that could keep it. */
export function RemovedNotice() {
  const { isRemoved } = useActiveCampaign()
  const { CampaignSwitcher } = useShellSlots()
  const [isOpen, setOpen] = useState(false)
  if (!isRemoved || isGuestSession()) return null
  return (
    <div role="alert" className="banner banner--danger">
      <p>{removedElsewhere}</p>
      <Button variant="secondary" onClick={() => setOpen(true)}>
        Open a saved campaign
      </Button>
      {isOpen && CampaignSwitcher && <CampaignSwitcher onClose={() => setOpen(false)} />}
    </div>
  )
}
