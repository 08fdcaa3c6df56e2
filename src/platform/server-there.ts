/** Where the signal is weak, nothing fails and nothing comes. */
const patience = 5000

/** Whether there is somebody to load from. No browser keeps this file, nor does the site's worker. */
export const isServerThere = () =>
  fetch('/assets/release-identity.json', { cache: 'no-store', signal: AbortSignal.timeout(patience) }).then(
    ({ ok }) => ok,
    () => false,
  )

/** Calls back each time that the server is found to answer. Gives the way to stop. */
export function whileServerAnswers(onAnswer: () => void): () => void {
  const ask = () => void isServerThere().then((isThere) => isThere && onAnswer())
  ask()
  const timer = setInterval(ask, 2000)
  return () => clearInterval(timer)
}
