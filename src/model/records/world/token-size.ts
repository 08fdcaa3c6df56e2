export const tokenSizeClasses = ['tiny', 'small', 'medium', 'large', 'huge', 'gargantuan'] as const

export type TokenSizeClass = (typeof tokenSizeClasses)[number]

/** The side of a token of each size, in squares. */
export const tokenSizeSquares: Readonly<Record<TokenSizeClass, number>> = {
  tiny: 0.25,
  small: 1,
  medium: 1,
  large: 2,
  huge: 3,
  gargantuan: 4,
}

/** A token's side in squares. */
export function tokenFootprint(token: { footprint?: number; sizeClass?: TokenSizeClass }): number {
  return token.footprint ?? (token.sizeClass ? tokenSizeSquares[token.sizeClass] : 1)
}
