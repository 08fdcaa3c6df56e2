/** Who settles an offer: the DM; the rules, confirmed by the DM; or the rules alone. */
export const barterModes = ['dm', 'confirm', 'auto'] as const

/** How hard an NPC is to persuade. */
export const barterStances = ['generous', 'fair', 'shrewd'] as const

/** How a player meets an NPC's answer. */
export const barterReplies = ['persuade', 'offer', 'too-low', 'dm'] as const

/** The occasions on which an NPC says something while bartering. */
export const barterLineKeys = [
  'greet',
  'barter',
  'accept',
  'counter',
  'refuse',
  'tooLow',
  'noInterest',
  'cooldown',
  'dm',
  'bye',
] as const
