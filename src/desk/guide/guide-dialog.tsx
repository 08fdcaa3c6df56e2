/*
 * Shows the help guide in a dialog, with the version and a description that suit the reader's
 * role. The guide itself is loaded when the dialog first draws it, and following a link inside it
 * closes the dialog.
 */
import { useState } from 'react'
import { appVersion } from '#contract/app-version.ts'
import { appDescription, playerDescription } from '#contract/pages.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import type { GuideKey } from '#site/help/help-guides.ts'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'

const HelpGuide = lazyPart(async () => (await import('#site/help/help-guide.tsx')).HelpGuide, 'Opening your guide…')

/** The website's guide, beside what it tells of. */
export function GuideDialog({ onClose }: { onClose: () => void }) {
  const { role } = useSeat()
  // Undefined until the reader picks a guide. Until then the role decides, so a change of role
  // changes the guide too; after a pick it no longer does.
  const [picked, setPicked] = useState<GuideKey>()
  const isDm = role === 'dm'
  return (
    <ThemedDialog open onOpenChange={onClose} title="How Coinreckoner works">
      <p className="small hint mb-3">
        Coinreckoner {appVersion} · {isDm ? appDescription : playerDescription}
      </p>
      <HelpGuide guide={picked ?? (isDm ? 'dm' : 'player')} onGuide={setPicked} prefix="guide-" onNavigate={onClose} />
      <DialogFoot>
        <Button variant="secondary" onClick={onClose}>
          Close
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
