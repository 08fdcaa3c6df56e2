/** A message between the DM and the players. */
export interface ChatNote {
  id: string
  at: number
  from: 'dm' | 'player'
  to: 'party' | 'dm' | 'player'
  /** The character that a note to a player is for. */
  recipientId?: string
  /** The character whose thread it belongs to. */
  purseId: string
  text: string
}
