import { hastyPause } from '../one-press.ts'

/** Waits until another press of the same button counts as one of its own. */
export const unhurried = () => new Promise((resolve) => setTimeout(resolve, hastyPause))
