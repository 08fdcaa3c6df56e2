import { coinsToCopper, copperToCoins } from '../../base/money/coins.ts'
import { refuse } from '../../base/refusal.ts'
import { byCodeUnit } from '../../base/text.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { DowntimeBalance } from '../../records/finance/downtime-quote.ts'
import { checkFinanceAmount } from '../../records/finance/finance-fields.ts'

/** What every purse holds while days are worked out; nothing of it has happened yet. */
export class Balances {
  readonly #before: ReadonlyMap<string, number>
  readonly #now: Map<string, number>

  constructor(purses: readonly Purse[]) {
    this.#before = new Map(purses.map(({ id, coins }) => [id, checkFinanceAmount(coinsToCopper(coins))]))
    this.#now = new Map(this.#before)
  }

  has(purseId: string): boolean {
    return this.#now.has(purseId)
  }

  of(purseId: string): number {
    return this.#now.get(purseId) ?? refuse('A finance account is missing. Restore it or update the agreement first.')
  }

  add(purseId: string, copper: number): void {
    this.#now.set(purseId, checkFinanceAmount(this.of(purseId) + copper))
  }

  /** Pays as much of an amount as there is, and tells how much that was. */
  payUpTo(purseId: string, copper: number): number {
    const paid = Math.min(copper, this.of(purseId))
    this.add(purseId, -paid)
    return paid
  }

  /** Takes over what purses hold by now. */
  takeFrom(purses: readonly Pick<Purse, 'id' | 'coins'>[]): void {
    for (const { id, coins } of purses) this.#now.set(id, checkFinanceAmount(coinsToCopper(coins)))
  }

  /** Has purses hold what is told here. */
  giveTo(purses: readonly Pick<Purse, 'id' | 'coins'>[]): void {
    for (const purse of purses) {
      const copper = this.of(purse.id)
      if (coinsToCopper(purse.coins) !== copper) purse.coins = copperToCoins(copper)
    }
  }

  list(): DowntimeBalance[] {
    return [...this.#now]
      .map(([purseId, after]) => ({ purseId, before: this.#before.get(purseId) ?? 0, after }))
      .toSorted((a, b) => byCodeUnit(a.purseId, b.purseId))
  }
}
