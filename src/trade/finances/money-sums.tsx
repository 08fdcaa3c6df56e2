import { clsx } from 'clsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import './money-sums.css'

interface MoneySum {
  label: string
  copper: number
  /** A plus before what came in. */
  signed?: boolean
  className?: string | undefined
}

/** A few sums under each other, each with its name. */
export function MoneySums({ sums, className }: { sums: readonly MoneySum[]; className?: string }) {
  const greatest = Math.max(...sums.map(({ copper }) => Math.abs(copper)))
  return (
    <dl className={clsx('money-sums', className)} style={columnsFor(greatest)}>
      {sums.map(({ label, copper, signed = false, className: look }) => (
        <div key={label} className={look}>
          <dt>{label}</dt>
          <dd>
            <Worth copper={copper} ruled {...(signed && copper > 0 && { sign: '+' })} />
          </dd>
        </div>
      ))}
    </dl>
  )
}
