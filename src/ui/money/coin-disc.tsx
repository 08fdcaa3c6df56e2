import type { Coin } from '#model/base/money/coins.ts'

const marks = {
  pp: (
    <path d="M10 3.9l1.5 3.5 3.8-.4L13 10l2.3 3-3.8-.4L10 16.1l-1.5-3.5-3.8.4L7 10 4.7 7l3.8.4z" fill="currentColor" />
  ),
  gp: (
    <>
      <circle cx="10" cy="10" r="2.7" fill="currentColor" />
      <path
        d="M10 3.8v2M10 14.2v2M3.8 10h2M14.2 10h2M5.6 5.6 7 7M13 13l1.4 1.4M5.6 14.4 7 13M13 7l1.4-1.4"
        stroke="currentColor"
        strokeWidth="1.3"
        strokeLinecap="round"
      />
    </>
  ),
  ep: (
    <>
      <path d="M10 1.5a8.5 8.5 0 0 1 0 17z" fill="var(--coin-sp)" />
      <path d="M10 1.5v17" stroke="currentColor" strokeWidth="1.3" />
    </>
  ),
  sp: <path d="M12.9 14.9A5.6 5.6 0 1 1 12.9 5.1 4.9 4.9 0 0 0 12.9 14.9z" fill="currentColor" />,
  cp: <rect x="7" y="7" width="6" height="6" rx=".5" fill="currentColor" />,
} satisfies Record<Coin, React.ReactNode>

/** A coin as it lies in the hand. Its mark tells the metal to whoever doesn't see the colours. */
export function CoinDisc({ coin }: { coin: Coin }) {
  // Electrum is gold and silver: its mark covers one half of a golden face.
  const face = coin === 'ep' ? 'gp' : coin
  return (
    <svg viewBox="0 0 20 20" className="disc" style={{ color: `var(--coin-${coin}-edge)` }} aria-hidden>
      <circle cx="10" cy="10" r="9" fill={`var(--coin-${face})`} stroke="currentColor" strokeWidth="1.4" />
      {marks[coin]}
    </svg>
  )
}
