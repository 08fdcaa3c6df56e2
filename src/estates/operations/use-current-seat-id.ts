import { useRoomLink } from '#ledger/use-ledger.ts'

/** Who this device's own requests name as the one who made them. */
export function useCurrentSeatId(): string {
  return useRoomLink().seatId ?? 'local'
}
