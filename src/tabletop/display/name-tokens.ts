interface NamedToken {
  label: string
  unnamed?: boolean | undefined
  /** Where it stands, in fractions of the map. */
  x: number
  y: number
}

interface Box {
  left: number
  right: number
  top: number
  bottom: number
}

const isUnder = (box: Box, others: readonly Box[]) =>
  others.some(
    ({ left, right, top, bottom }) => box.left < right && left < box.right && box.top < bottom && top < box.bottom,
  )

/**
 * How far from the middle of its token each name begins, in pixels down the screen: below it, or above it where somebody
 * stands below. Where another name is already, it stands a line further away.
 */
export function nameTokens<Token extends NamedToken>(
  tokens: readonly Token[],
  { width, height }: { width: number; height: number },
  { rotation, faceOf, letter }: { rotation: number; faceOf: (token: Token) => number; letter: number },
): { token: Token; away: number }[] {
  const turn = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.round(Math.cos(turn)), Math.round(Math.sin(turn))]
  const placed = tokens.map((token) => {
    const [x, y] = [token.x * width, token.y * height]
    return { token, face: faceOf(token), across: x * cos - y * sin, down: x * sin + y * cos }
  })
  const boxAt = (across: number, top: number, wide: number, high: number): Box => ({
    left: across - wide / 2,
    right: across + wide / 2,
    top,
    bottom: top + high,
  })
  const faces = placed.map(({ face, across, down }) => boxAt(across, down - face / 2, face, face))
  const names: Box[] = []
  const line = letter * 1.35
  return placed
    .filter(({ token }) => !token.unnamed)
    .map(({ token, face, across, down }) => {
      // Whoever acts has a ring around them.
      const gap = face / 2 + 8
      const nameAt = (away: number) => boxAt(across, down + away, token.label.length * letter * 0.55 + 10, line)
      const isAbove = isUnder(nameAt(gap), faces) && !isUnder(nameAt(-gap - line), faces)
      const places = [0, 1, 2, 3].map((lines) => (isAbove ? -gap - (lines + 1) * line : gap + lines * line))
      const away = places.find((place) => !isUnder(nameAt(place), names)) ?? gap
      names.push(nameAt(away))
      return { token, away }
    })
}
