/** A seat's holder within a sentence, as in "It is the DM's turn.": the DM's seat is named by what it is. */
export function seatInSentence(name: string): string {
  return name === 'Dungeon master' ? 'the DM' : name
}
