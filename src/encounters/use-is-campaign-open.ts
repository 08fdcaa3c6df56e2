import { useRoomLink } from '#ledger/use-ledger.ts'

/** Whether the campaign that an encounter belongs to is the one on the screen. */
export function useIsCampaignOpen(code: string): boolean {
  const { joined, code: roomCode } = useRoomLink()
  return code === 'device' ? !joined : joined && code === roomCode
}
