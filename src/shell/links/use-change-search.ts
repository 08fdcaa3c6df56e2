import { useNavigate } from '@tanstack/react-router'

/** Changes the screen's address behind the user's back: nothing moves, and the way back stays the same. */
export function useChangeSearch(): (change: Readonly<Record<string, string | undefined>>) => void {
  const navigate = useNavigate()
  return (change) =>
    void navigate({
      to: '.',
      search: (now) => ({ ...now, ...change }),
      hash: true,
      replace: true,
      ignoreBlocker: true,
      resetScroll: false,
      hashScrollIntoView: false,
    })
}
