import { useTable } from '#ledger/use-ledger.ts'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { useAddressedRecord } from '#shell/links/use-addressed-record.ts'
import { PlayerQuestLog } from './player-quest-log.tsx'
import { QuestDesk } from './quest-desk.tsx'

/** The quests as this seat has them: the DM writes and plays them, a player reads a log of what is known. */
export function QuestsScreen({ dm }: FeatureProps) {
  const table = useTable()
  const { openId, open } = useAddressedRecord('quest')
  if (!table) return <p role="status">Loading…</p>
  const Log = dm ? QuestDesk : PlayerQuestLog
  return <Log table={table} questId={openId} open={open} />
}
