import { vi } from 'vitest'
import { hastyPause } from '../one-press.ts'

/** Waits until another press of the same button counts as one of its own. Timers may ring a millisecond early. */
export const unhurried = () => new Promise((resolve) => setTimeout(resolve, hastyPause + 10))

const clock = Object.getOwnPropertyDescriptor(Event.prototype, 'timeStamp')

/** Presses as within one moment, however slow the machine is. */
export async function inHaste(press: () => Promise<void>): Promise<void> {
  const { timeStamp: moment } = new Event('click')
  const stopped = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(function (this: Event) {
    return Math.min(clock?.get?.call(this), moment)
  })
  await press().finally(() => stopped.mockRestore())
}
