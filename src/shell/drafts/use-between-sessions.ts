import { useRoomLink } from '#ledger/use-ledger.ts'

/** What players read where they write for longer, while the room takes nothing from them. */
export function useBetweenSessions(): string | undefined {
  return useRoomLink().viewOnly ? 'Between sessions, what you write waits here until the DM resumes play.' : undefined
}
