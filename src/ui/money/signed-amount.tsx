/** A gain or a loss in a list; `label` is the amount without its sign, as the caller writes money. */
export function SignedAmount({ copper, label }: { copper: number; label: string }) {
  const [look, sign] = copper > 0 ? ['gain', '+'] : copper < 0 ? ['loss', '\u2212'] : ['hint', '']
  return (
    <span role="text" className={`figure font-semibold whitespace-nowrap ${look}`}>
      {sign}
      {label}
    </span>
  )
}
