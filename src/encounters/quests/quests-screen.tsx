import { useLocation, useNavigate } from '@tanstack/react-router'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { PlayerQuestLog } from './player-quest-log.tsx'
import { QuestDesk } from './quest-desk.tsx'

/** The quests as this seat has them: the DM writes and plays them, a player reads a log of what is known. */
export function QuestsScreen({ dm }: FeatureProps) {
  const table = useLedgerValue((campaign) => campaign)
  const questId = useLocation({ select: ({ search }) => (search as { quest?: string }).quest })
  const navigate = useNavigate()
  // In the address, so that the way back leads to the list, and asks when something isn't saved.
  const open = (quest?: string, saved = false) =>
    void navigate({ to: '.', search: (now) => ({ ...now, quest }), resetScroll: false, ignoreBlocker: saved })
  if (!table) return <p role="status">Loading…</p>
  const Log = dm ? QuestDesk : PlayerQuestLog
  return <Log table={table} questId={questId} open={open} />
}
