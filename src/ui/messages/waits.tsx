/**
 * Where something is on its way: a ruled page on which nothing is written yet. Most of it is there before anybody could
 * read these words, which are read aloud at once.
 */
export function Waits({ children = 'Loading…' }: { children?: string }) {
  return (
    <p role="status" className="waits">
      <span>{children}</span>
    </p>
  )
}
