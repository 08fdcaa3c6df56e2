import { hastyPause } from '../one-press.ts'

/** Waits until another press of the same button counts as one of its own. Timers may ring a millisecond early. */
export const unhurried = () => new Promise((resolve) => setTimeout(resolve, hastyPause + 10))
