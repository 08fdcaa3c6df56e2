/*
 * Draws a purse as one line of coins, each with its disc, count and short name, leaving out metals
 * whose count is nought.
 */
import { type Coins, coinNames } from '#model/base/money/coins.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import { CoinDisc } from './coin-disc.tsx'

/** Coins in hand: every metal there is, with its count. */
export function CoinStack({ coins }: { coins: Coins }) {
  // `toReversed` makes a copy: turning the shared `coinNames` round in place would change its
  // order for everybody at each drawing.
  const held = coinNames.toReversed().filter((coin) => coins[coin] !== 0)
  if (held.length === 0) return <span className="hint">No coins</span>
  return (
    <span role="text" className="coins">
      {held.map((coin, index) => (
        <span key={coin} className="coin">
          <CoinDisc coin={coin} />
          {formatCount(coins[coin])}
          <abbr>{coin}</abbr>
          {index < held.length - 1 && <span className="read-aloud">, </span>}
        </span>
      ))}
    </span>
  )
}
