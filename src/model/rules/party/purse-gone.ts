/** Whoever reads "account" thinks of what they sign in with. */
export const purseGone = 'This character or fund isn’t in the campaign any more.'
