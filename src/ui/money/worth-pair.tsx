import { Worth } from './worth.tsx'
import './worth-pair.css'

interface WorthPairProps {
  before: number
  now: number
}

/** What holds or will hold, over what it is measured against. */
export function WorthPair({ before, now }: WorthPairProps) {
  return (
    <span className="worth-pair">
      <Worth copper={before} ruled className="worth-before" />
      <span className="read-aloud"> → </span>
      <Worth copper={now} ruled />
    </span>
  )
}
