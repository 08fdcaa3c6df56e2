import { createSharedPoller } from './poller.ts'

/** Whether there is somebody to load from. No browser keeps this file, nor does the site's worker. */
export const isServerThere = () =>
  fetch('/assets/release-identity.json', { cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )

const server = createSharedPoller(isServerThere)

/** Calls back each time that the server is found to answer. Gives the way to stop. */
export const whileServerAnswers = (onAnswer: () => void) =>
  server.subscribe('', { intervalMs: 2000, onResult: (isThere) => isThere && onAnswer(), onError: () => {} })
