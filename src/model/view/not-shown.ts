/** A part that stays with the DM. */
export const dmOnly = () => undefined

/** A part whose rules for players aren't part of this version yet: they get nothing of it until its feature is here. */
export const notYet = () => undefined
