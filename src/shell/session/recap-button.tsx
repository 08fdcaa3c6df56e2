import { useState } from 'react'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { Button } from '#ui/controls/button.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

/** It needs the rules by which campaigns are cut to what a player may see. */
export const SessionRecapDialog = dialogOnPress(
  async () => (await import('./session-recap-dialog.tsx')).SessionRecapDialog,
)

interface RecapButtonProps {
  session: PlaySession
  /** What the session left behind when it ended. */
  archived?: CampaignReport | undefined
  /** Away from the list of all sessions, it has to say which one it means. */
  isNamed?: boolean
  /** Shows it in place of the dialog that the button is in. */
  onOpen?: (() => void) | undefined
}

/** Leads to what happened in an evening of play. */
export function RecapButton({ session, archived, isNamed = false, onOpen }: RecapButtonProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button
        variant="secondary"
        className="justify-self-start whitespace-normal"
        aria-haspopup="dialog"
        onClick={onOpen ?? (() => setOpen(true))}
      >
        Recap{isNamed && ` · ${session.name}`}
      </Button>
      {isOpen && <SessionRecapDialog session={session} archived={archived} onClose={() => setOpen(false)} />}
    </>
  )
}
