/** How long something new has to stand there first. What says that a part loads is mostly gone by then. */
const patience = 500
/** How long readers may need to fetch a sentence. */
const fetching = 5000

/**
 * Screen readers tell what changes in a `status` that was there before, but not one that joins the page together with its
 * text, as most messages do that stand beneath a form. Their text is said here, in a region that always stands there. What
 * brings more with it is a new part of the page, which nobody wants to hear whole: there, only a status with `data-news` is
 * said.
 */
export function sayNewStatus(): () => void {
  const region = document.createElement('div')
  region.className = 'read-aloud'
  // Dialogs hide all that stands outside of them, except what is marked so.
  region.setAttribute('aria-live', 'polite')
  // Whoever looks for a sentence in the page finds only the one that shows.
  const said = region.attachShadow({ mode: 'closed' })
  document.body.append(region)
  const say = (status: HTMLElement) => {
    // Some readers would tell it all the same, and it would be heard twice.
    status.setAttribute('aria-live', 'off')
    setTimeout(() => {
      status.removeAttribute('aria-live')
      if (!status.isConnected) return
      const sentence = document.createElement('p')
      sentence.textContent = status.textContent
      said.append(sentence)
      setTimeout(() => sentence.remove(), fetching)
    }, patience)
  }
  const watch = new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(node instanceof HTMLElement) || !node.textContent) continue
      const status = node.matches(unheard) ? node : node.querySelector<HTMLElement>(unheard)
      const news =
        status?.textContent === node.textContent ? status : node.querySelector<HTMLElement>(`${unheard}[data-news]`)
      if (news) say(news)
    }
  })
  watch.observe(document.body, { subtree: true, childList: true })
  return () => {
    watch.disconnect()
    region.remove()
  }
}

/** Whoever says themselves when they are read, such as `FoundCount`, knows better. */
const unheard = '[role="status"]:not([aria-live])'
