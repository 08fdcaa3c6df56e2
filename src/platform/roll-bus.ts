import { createListeners } from './listeners.ts'

/** A roll that is decided and recorded; the dice on the screen only show it. */
export interface RollEvent {
  id?: string
  formula: string
  /** One value for each die; none for results typed in by hand. */
  dice: readonly number[]
  mode: 'normal' | 'advantage' | 'disadvantage' | 'highest' | 'manual'
  modifier: number
  total: number
  /** `manual` for results that players typed in. */
  source: string
  label?: string
  character?: string
  /** Whose sheet it was rolled from. */
  characterId?: string
}

/** Whether the roll was made on this device or came from the others at the table. */
type RollOrigin = 'own' | 'table'

const mostRemembered = 200
const { subscribe, notify } = createListeners<[roll: RollEvent, origin: RollOrigin]>()
const published = new Set<string>()

let isScreenOpen = () => false

/** A screen at the table shows the dice of the others also where this window shows none; `isOpen` tells if there is one. */
export const setTableScreen = (isOpen: () => boolean) => void (isScreenOpen = isOpen)
export const hasTableScreen = () => isScreenOpen()

/** Hears every roll from now on; gives the way to stop. */
export const subscribeRolls = subscribe

/** Tells this window of a roll, once: the table's feed also brings back the rolls that were made here. */
export function publishRoll(roll: RollEvent, origin: RollOrigin = 'own'): void {
  if (roll.id !== undefined) {
    if (published.has(roll.id)) return
    published.add(roll.id)
    const [oldest] = published
    if (published.size > mostRemembered && oldest !== undefined) published.delete(oldest)
  }
  notify(roll, origin)
}
