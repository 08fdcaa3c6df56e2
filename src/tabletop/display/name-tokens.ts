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

const isWithin = (box: Box, { left, right, top, bottom }: Box) =>
  box.left >= left && box.right <= right && box.top >= top && box.bottom <= bottom

/** Where a name begins, in pixels over the screen from the middle of its token: its own middle, and its upper edge. */
interface Place {
  aside: number
  away: number
}

/**
 * Each name stands below its token, or else above or beside it, wherever nobody stands, no other name is and the screen
 * doesn’t cut it; where all that is taken, a line or more further away.
 */
export function nameTokens<Token extends NamedToken>(
  tokens: readonly Token[],
  { width, height }: { width: number; height: number },
  /** The screen's edges, seen from the middle of the map. */
  screen: Box,
  { rotation, faceOf, letter }: { rotation: number; faceOf: (token: Token) => number; letter: number },
): ({ token: Token } & Place)[] {
  const turn = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.round(Math.cos(turn)), Math.round(Math.sin(turn))]
  const placed = tokens.map((token) => {
    const [x, y] = [(token.x - 0.5) * width, (token.y - 0.5) * height]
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
      const wide = token.label.length * letter * 0.55 + 10
      // The name of somebody out of sight would point at nobody.
      const isSeen = isUnder(boxAt(across, down, 0, 0), [screen])
      const middle = isSeen ? Math.max(screen.left + wide / 2, Math.min(across, screen.right - wide / 2)) : across
      const aside = middle - across
      const beside = gap + wide / 2
      const places = [
        { aside, away: gap },
        { aside, away: -gap - line },
        { aside: beside, away: -line / 2 },
        { aside: -beside, away: -line / 2 },
        ...[1, 2, 3].flatMap((lines) => [
          { aside, away: -gap - (lines + 1) * line },
          { aside, away: gap + lines * line },
        ]),
      ]
      const boxOf = (place: Place) => boxAt(across + place.aside, down + place.away, wide, line)
      const isFree = (name: Box) =>
        !isUnder(name, faces) && !isUnder(name, names) && (!isSeen || isWithin(name, screen))
      const place = places.find((each) => isFree(boxOf(each))) ?? { aside, away: gap }
      names.push(boxOf(place))
      return { token, ...place }
    })
}
