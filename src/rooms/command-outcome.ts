/** An action is done, or waits in a room until this seat's turn is submitted. */
export interface CommandOutcome {
  status: 'committed' | 'pending'
}

export function outcomeMessage({ status }: CommandOutcome, text = 'Saved.'): string {
  return status === 'pending' ? 'Action accepted as pending. Submit your turn or check Multiplayer sync status.' : text
}
