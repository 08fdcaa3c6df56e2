/** Who applies a command: the DM may do everything, a player acts for the purses of the seat. */
export interface Actor {
  /** The seat; `local` on a device without a shared room. */
  id: string
  name: string
  role: 'dm' | 'player'
  purseIds: readonly string[]
  /** Whoever is signed in there, as a shared room's server knows it. */
  accountId?: string
}
