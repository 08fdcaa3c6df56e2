import { useNavigate } from '@tanstack/react-router'

/**
 * Changes the screen's address behind the user's back: nothing moves, and the way back stays the same. So does the record
 * that it names after a #, unless that is taken out.
 */
export function useChangeSearch(): (change: Readonly<Record<string, string | undefined>>, hash?: '') => void {
  const navigate = useNavigate()
  return (change, hash) =>
    void navigate({
      to: '.',
      search: (now) => ({ ...now, ...change }),
      hash: hash ?? true,
      replace: true,
      ignoreBlocker: true,
      resetScroll: false,
      hashScrollIntoView: false,
    })
}
