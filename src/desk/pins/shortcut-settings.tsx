import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { MyShortcuts } from './my-shortcuts.tsx'

/** Where the Desk's pins are arranged. */
export function ShortcutSettings() {
  return (
    <FoldSection title="Saved shortcut settings" anchorId="saved-shortcuts" defaultOpen>
      <p className="small hint mb-4">
        Your saved shortcuts remain available here. The main Desk uses information panels and grouped tools.
      </p>
      <MyShortcuts campaignId={getActiveCampaignId()} />
    </FoldSection>
  )
}
