/** More than this many can't be counted at a glance. */
const mostNotches = 10

/** What is left of something, to the eye alone: a notch for each use, hollow when it is spent. */
export function Notches({ left, max }: { left: number; max: number }) {
  if (max > mostNotches)
    return (
      <span aria-hidden className="meter notches-many">
        <i style={{ width: `${(left / max) * 100}%` }} />
      </span>
    )
  return (
    <span aria-hidden className="notches">
      {Array.from({ length: max }, (_, index) => (
        <i key={index} className={index < left ? undefined : 'is-spent'} />
      ))}
    </span>
  )
}
