/** Does something now, and again whenever the page becomes longer or shorter, until somebody moves there. */
export function whileStill(act: () => void): { stop: () => void } {
  const lengths = new ResizeObserver(act)
  const moved = new AbortController()
  const { signal } = moved
  const stop = () => moved.abort()
  signal.addEventListener('abort', () => lengths.disconnect())
  for (const kind of ['pointerdown', 'wheel', 'keydown']) window.addEventListener(kind, stop, { signal, passive: true })
  lengths.observe(document.body)
  return { stop }
}
