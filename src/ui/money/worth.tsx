import type { CSSProperties } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import { clsx } from 'clsx'
import { CoinDisc } from './coin-disc.tsx'

/** The parts of a worth that aren't nought; at least one. */
function partsOf(copper: number) {
  const worth = Math.abs(copper)
  const parts = [
    { coin: 'gp', count: Math.floor(worth / 100) },
    { coin: 'sp', count: Math.floor((worth % 100) / 10) },
    { coin: 'cp', count: worth % 10 },
  ] as const
  const filled = parts.filter(({ count }) => count > 0)
  return filled.length > 0 ? filled : parts.slice(2)
}

interface WorthProps {
  copper: number
  /** In lists: gold under gold, silver under silver, copper under copper. */
  ruled?: boolean
  /** Stands before the first figure: a plus for what comes in. */
  sign?: string
  className?: string
}

/**
 * A worth in figures. It always reads "47 gp, 1 sp", whatever is drawn. Without `role="text"`, whoever swipes over an
 * iPhone's screen would get each figure and each coin for itself.
 */
export function Worth({ copper, ruled = false, sign = copper < 0 ? '\u2212' : '', className }: WorthProps) {
  return (
    <span role="text" className={clsx('cash', ruled && 'cash--ruled', className)}>
      {partsOf(copper).flatMap(({ coin, count }, index) => [
        index > 0 && (
          <span key={`${coin}-sep`} className="sep">
            ,{' '}
          </span>
        ),
        <span key={coin} className={coin}>
          {index === 0 && copper !== 0 && sign}
          {formatCount(count)} <abbr>{coin}</abbr>
        </span>,
      ])}
    </span>
  )
}

/** For whatever holds ruled worths: columns with room for the greatest one, so that all stand under each other. */
export function columnsFor(greatest: number): CSSProperties {
  const figures = formatCount(Math.floor(greatest / 100)).length
  return { '--gold': `calc(${figures}ch + 1.75rem)` } as CSSProperties
}

/** The one great sum of a view. */
export function GreatWorth({ copper, className }: { copper: number; className?: string }) {
  return (
    <span role="text" className={clsx('great', className)}>
      {partsOf(copper).map(({ coin, count }, index) => (
        <span key={coin}>
          {index === 0 && copper < 0 && '\u2212'}
          {formatCount(count)}
          <span className="read-aloud"> {coin} </span>
          <CoinDisc coin={coin} />
        </span>
      ))}
    </span>
  )
}
