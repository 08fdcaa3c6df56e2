/** The second pane's screen stays in one element, whatever frame is drawn around it. */
export function createPaneHost(): HTMLElement {
  const host = document.createElement('div')
  host.className = 'split-scroll'
  host.dataset['splitScroll'] = 'secondary'
  return host
}

/** Puts the element into its place in a frame, scrolled to where it was; gives the way to take it out. */
export function placePaneHost(host: HTMLElement, slot: HTMLElement): () => void {
  slot.append(host)
  host.scrollTop = Number(host.dataset['scrolled'] ?? 0)
  const note = () => {
    host.dataset['scrolled'] = String(host.scrollTop)
  }
  host.addEventListener('scroll', note, { passive: true })
  return () => {
    host.removeEventListener('scroll', note)
    if (host.parentNode === slot) host.remove()
  }
}
