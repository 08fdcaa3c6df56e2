/*
 * Makes random commands for attuning, using, recharging and identifying items. Each sends along
 * what it expects to find, copied from the holding or purse as it is now.
 */
import { usesOf } from '../../records/items/item-uses.ts'
import type { CommandMaker } from './command-maker.ts'

/** What people do with magic items. Only the charm is ever identified: the truth of others is a test's own business. */
export const randomItemCommands = [
  ({ holdings }, chance) => {
    // The command asks for the opposite of the present state and names the present one as
    // expected.
    const item = chance.pick(holdings.filter(({ requiresAttunement }) => requiresAttunement))
    const attuned = item?.attuned === true
    return { kind: 'item-attune', holdingId: item?.id, attuned: !attuned, expect: { purseId: item?.purseId, attuned } }
  },
  ({ purses }, chance) => {
    const purse = chance.pick(purses)
    const expect = purse?.attunementLimit ?? null
    return { kind: 'attunement-limit', purseId: purse?.id, limit: chance.below(5), expect }
  },
  ({ holdings }, chance) => {
    // Fit for use is anything with uses or a stack of more than one. A stack without uses is never
    // recharged, as it has no maximum to go back to.
    const item = chance.pick(holdings.filter(({ uses, quantity }) => uses || quantity > 1))
    const expect = { current: item && usesOf(item)?.current, quantity: item?.quantity }
    return chance.below(2) || !item?.uses
      ? { kind: 'item-use', holdingId: item?.id, expect, ...(chance.below(2) && { units: 2 }) }
      : { kind: 'item-recharge', holdingId: item?.id, expect, current: item?.uses?.max }
  },
  ({ holdings }, chance) => {
    const charm = chance.pick(holdings.filter(({ name }) => name === 'Charm'))
    // A charm can be identified only while it is unidentified. Half of the time it gets another
    // false name instead.
    const before = charm?.unidentified ?? null
    return before && chance.below(2)
      ? { kind: 'item-identify', holdingId: charm?.id, before }
      : { kind: 'item-unidentify', holdingId: charm?.id, before, unidentified: { name: `Pebble ${chance.below(3)}` } }
  },
] as const satisfies readonly CommandMaker[]
