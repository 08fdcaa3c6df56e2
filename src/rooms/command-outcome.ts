import { roomLink } from '#storage/state/room-link.ts'

/** An action is done, or waits in a room until this seat's turn is submitted. */
export interface CommandOutcome {
  status: 'committed' | 'pending'
}

export function outcomeMessage({ status }: CommandOutcome, text = 'Saved.'): string {
  if (status === 'committed') return text
  return roomLink().live
    ? 'Not in the room yet: this waits on your device. Retry from the sync status.'
    : 'Action accepted as pending. Submit your turn or check Multiplayer sync status.'
}
