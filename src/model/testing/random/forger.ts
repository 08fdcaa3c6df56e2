import { isRecord } from '../../base/is-record.ts'
import type { Chance } from './chance.ts'

const numbers = [-1_000_000, -1, 0, 0.5, 1, 100, 100_000, 2_000_000_000, Number.MAX_SAFE_INTEGER] as const
const lengths = [0, 500, 4000, 4000, 12_000, 90_000] as const

type Fields = Record<string, unknown>

/** Somebody with a browser's console, who sends what no screen offers. */
export class Forger {
  readonly #chance: Chance
  /** What stands anywhere under a field's name: the ids of others, and each status there is. */
  readonly #known = new Map<string, unknown[]>()

  constructor(chance: Chance) {
    this.#chance = chance
  }

  learn(value: unknown, name = ''): void {
    if (Array.isArray(value)) for (const each of value) this.learn(each, name)
    else if (isRecord(value)) for (const inner in value) this.learn(value[inner], inner)
    const known = this.#known.get(name) ?? []
    if (known.includes(value)) return
    // Of many, some are forgotten again.
    known[known.length < 40 ? known.length : this.#chance.below(40)] = value
    this.#known.set(name, known)
  }

  /** The command with one to three of its parts altered, however deep they lie. */
  altered<Command extends object>(command: Command): Command {
    const copy = structuredClone(command)
    for (let left = 1 + this.#chance.below(3); left > 0; left -= 1) {
      const spots = spotsIn(copy)
      const ids = spots.filter(([, name]) => /id$/i.test(name))
      const spot = this.#chance.pick(ids.length > 0 && this.#chance.below(2) ? ids : spots)
      if (spot) this.#alter(...spot)
    }
    return copy
  }

  #alter(within: Fields, name: string): void {
    const value = within[name]
    const known = Array.isArray(within) ? [] : (this.#known.get(name) ?? [])
    const way = this.#chance.below(10)
    if (way === 0) delete within[name]
    else if (way < 6 && known.length > 0) within[name] = structuredClone(this.#chance.pick(known))
    else if (typeof value === 'number') within[name] = this.#chance.pick(numbers)
    else if (typeof value === 'string') within[name] = 'x'.repeat(this.#chance.pick(lengths))
    else if (typeof value === 'boolean') within[name] = !value
    else if (Array.isArray(value)) within[name] = Array.from({ length: 2 + way * way }, () => structuredClone(value[0]))
  }
}

/** All that can be altered in a command, but for what it is. */
function spotsIn(value: object, isWhole = true): [Fields, string][] {
  return Object.entries(value).flatMap(([name, inner]: [string, unknown]) => {
    if (isWhole && name === 'kind') return []
    const spot: [Fields, string] = [value as Fields, name]
    return typeof inner === 'object' && inner !== null ? [spot, ...spotsIn(inner, false)] : [spot]
  })
}
