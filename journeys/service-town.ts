import type { Page } from 'playwright-core'
import { holding, purse, shop } from '#model/testing/campaign.ts'
import { person, serviceTown } from '#model/testing/services.ts'

const guests = ['Ana', 'Ben', 'Cleo', 'Dov']

/** A harbour inn, where four characters stand and nobody offers anything yet. */
export const harbour = serviceTown({
  providers: [],
  shops: [shop({ name: 'The Silver Gull', locationId: 'docks' })],
  purses: guests.map((name) => purse({ id: name.toLowerCase(), name, copper: 50_000 })),
  holdings: [holding({ id: 'ring', name: 'Odd ring', purseId: 'ana', notes: 'Warm to the touch.' })],
  people: [person('maro'), person('elspeth'), person('tobin')],
  stock: [],
})

/**
 * The DM gives three people at the shop something to offer: rooms, knowledge and scrolls. Gives the number of taps that
 * it took.
 */
export async function setUpServices(dm: Page): Promise<number> {
  let taps = 0
  const tap = async (role: 'button' | 'combobox' | 'option', name: string | RegExp) => {
    taps += 1
    await dm.getByRole(role, { name }).tap()
  }
  await tap('button', /^Add a service provider/)
  for (const [kind, name] of [
    ['inn', 'Maro'],
    ['sage', 'Elspeth'],
    ['workshop', 'Tobin'],
  ] as const) {
    // The phone's own list opens with one tap, and closes with another.
    taps += 2
    await dm.getByLabel(/^Kind/).selectOption(kind)
    await tap('combobox', 'Provider NPC')
    await tap('option', `${name} Docks`)
    await tap('button', 'Add service provider')
    await dm.getByRole('article', { name: new RegExp(`· ${name}$`) }).waitFor()
  }
  return taps
}
