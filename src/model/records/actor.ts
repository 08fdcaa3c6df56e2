/** What somebody may see and do: the DM everything, a player what the purses of the seat allow. */
export interface Rights {
  role: 'dm' | 'player'
  purseIds: readonly string[]
}

/** Whether somebody may spend from a purse. */
export const ownsPurse = ({ role, purseIds }: Rights, purseId: string) => role === 'dm' || purseIds.includes(purseId)

/** Who applies a command. */
export interface Actor extends Rights {
  /** The seat; `local` on a device without a shared room. */
  id: string
  name: string
  /** Whoever is signed in there, as a shared room's server knows it. */
  accountId?: string
}
