import { countOf } from '#model/base/text.ts'
import type { PastedGoods } from './pasted-goods.ts'

interface PastedWaitingProps {
  waiting: readonly PastedGoods[]
  /** Puts the next one into the fields instead of this one. */
  onSkip: (following: PastedGoods, next: readonly PastedGoods[]) => void
}

/** Says how much of a pasted list is still to be added. Not all of it may be wanted, such as what is there already. */
export function PastedWaiting({ waiting, onSkip }: PastedWaitingProps) {
  const [following, ...next] = waiting
  if (!following) return null
  return (
    <p role="status" className="small hint col-span-full py-1">
      {countOf(waiting.length, 'more pasted item')} to add after this one.{' '}
      <button type="button" className="link" onClick={() => onSkip(following, next)}>
        Skip this one
      </button>
    </p>
  )
}
