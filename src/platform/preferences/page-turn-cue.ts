import { playSound, resumeSoundOutput, soundWakers } from '../sound.ts'

/** Plays the rustle of a page whenever a link leads to another one; gives the way to stop. */
export function installPageTurnCue(): () => void {
  const listening = new AbortController()
  const { signal } = listening
  // What may not sound yet is silent.
  const resume = () => void resumeSoundOutput().catch(() => undefined)
  for (const waker of soundWakers) window.addEventListener(waker, resume, { signal })
  document.addEventListener('click', (click) => void (turnsPage(click) && playSound('page')), { capture: true, signal })
  return () => listening.abort()
}

function turnsPage(click: MouseEvent): boolean {
  if (click.defaultPrevented || click.button !== 0) return false
  if (click.metaKey || click.ctrlKey || click.shiftKey || click.altKey) return false
  const link = click.target instanceof Element ? click.target.closest<HTMLAnchorElement>('a[href]') : null
  if (!link || link.target === '_blank' || link.hasAttribute('download') || link.origin !== location.origin)
    return false
  return !/^\/(?:api|assets)\//.test(link.pathname) && link.pathname !== location.pathname
}
