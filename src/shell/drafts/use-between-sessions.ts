import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { isBetweenSessions } from './open-drafts.ts'

/** What players read where they write for longer, while the room takes nothing from them. */
export function useBetweenSessions(): string | undefined {
  useRoomLink()
  useSeat()
  return isBetweenSessions() ? 'Between sessions, what you write waits here until the DM resumes play.' : undefined
}
