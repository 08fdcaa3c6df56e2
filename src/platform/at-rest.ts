/** Resolves when the page has nothing urgent to do: for what should be there soon, but after what is looked at. */
export function atRest(): Promise<unknown> {
  return new Promise((resolve) => {
    // Not every browser tells when it is.
    if ('requestIdleCallback' in window) window.requestIdleCallback(resolve, { timeout: 2000 })
    else setTimeout(resolve, 300)
  })
}
