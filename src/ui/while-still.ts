/** Does something now, and again whenever the page becomes longer or shorter, until somebody moves there. */
export function whileStill(act: () => void): { stop: () => void } {
  const lengths = new ResizeObserver(act)
  const moved = new AbortController()
  const { signal } = moved
  const stop = () => moved.abort()
  signal.addEventListener('abort', () => lengths.disconnect())
  // Before the page hears of it: the key that has just led somewhere would end at once what begins there.
  const early = { signal, passive: true, capture: true }
  for (const kind of ['pointerdown', 'wheel', 'keydown']) window.addEventListener(kind, stop, early)
  lengths.observe(document.body)
  return { stop }
}
