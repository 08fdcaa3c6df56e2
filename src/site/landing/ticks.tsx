import { Check } from 'lucide-react'

/** Promises, ticked off as a bookkeeper does. */
export function Ticks({ lines }: { lines: readonly string[] }) {
  return (
    <ul className="landing-ticks">
      {lines.map((line) => (
        <li key={line}>
          <Check className="ico" aria-hidden />
          <span>{line}</span>
        </li>
      ))}
    </ul>
  )
}
