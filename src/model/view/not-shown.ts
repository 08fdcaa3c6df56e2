/** A part that stays with the DM. */
export const notShown = () => undefined
